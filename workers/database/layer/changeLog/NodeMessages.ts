/*
 * Carries questions, answers and notices between instances as rows of a table. A sender commits
 * its rows before it calls `onSent`, and a recipient picks them up in `consume`. A question is
 * addressed to 0 and stays in the table until `respond` swaps it for an answer addressed to the
 * asker, whose own `consume` then settles the promise kept in memory under the question's id.
 */
import type { Connection } from '../Connection'
import { DatabaseClosedError } from '../errors'
import { NODE_MESSAGES, SYNC_NODES } from '../schema'
import type { SyncNode } from './SyncNode'

/** In place of an instance: whichever leads. */
const LEADER = 0

export interface NodeMessage {
  id: number
  type: string
  message: unknown
  destinationNode: number
  sender: number
  /** In an answer: the question. */
  requestId?: number
  /** In an answer: it reports a failure. */
  isFailure?: boolean
}

export interface IncomingMessage extends NodeMessage {
  /** For a question. */
  answer: (work: Promise<unknown>) => void
}

interface Access {
  connection: Connection
  node: SyncNode
  leads: boolean
}

interface Answer {
  resolve(result: unknown): void
  reject(error: Error): void
}

/** What the open instances of one database ask of each other. */
export class NodeMessages {
  private readonly pendingAnswers = new Map<number, Answer>()
  /**
   * Ids of questions whose work is still running. Their rows are still in the table, so each
   * `consume` of the leader reads them again, and without this set the work would start twice.
   */
  private readonly beingAnswered = new Set<number>()

  constructor(
    private readonly database: string,
    private readonly access: () => Access | null,
    private readonly onSent: () => void,
    private readonly onMessage: (message: IncomingMessage) => void,
  ) {}

  /** Resolves with the answer of the instance that leads, or of the next one when that is gone before it has answered. */
  async askLeader(type: string, message: unknown): Promise<unknown> {
    const { connection, node } = this.open()
    const { result: id } = await connection.write([NODE_MESSAGES], {}, transaction =>
      transaction.table(NODE_MESSAGES).put({ type, message, destinationNode: LEADER, sender: node.id }),
    )
    // The key under which the question was stored comes back as `requestId` of the answer.
    const answer = new Promise((resolve, reject) => this.pendingAnswers.set(id as number, { resolve, reject }))
    this.onSent()
    return answer
  }

  /** To every other open instance. */
  async tellOthers(type: string, message: unknown): Promise<void> {
    const { connection, node } = this.open()
    await connection.write([NODE_MESSAGES, SYNC_NODES], {}, async transaction => {
      const nodes = await transaction.table<SyncNode>(SYNC_NODES).listByIndex('type', ['local'])
      const others = nodes.filter(({ id }) => id !== node.id)
      // One row for each recipient, because a recipient deletes what it has read.
      const messages = others.map(({ id }) => ({ type, message, destinationNode: id, sender: node.id }))
      await transaction.table(NODE_MESSAGES).addMany(messages)
    })
    this.onSent()
  }

  async consume(): Promise<void> {
    const { connection, node, leads } = this.open()
    // Reading and deleting share a transaction, so that overlapping calls do not both hand on the
    // same addressed message.
    const { result: messages } = await connection.write([NODE_MESSAGES], {}, async transaction => {
      const table = transaction.table<NodeMessage>(NODE_MESSAGES)
      const received = await table.listByIndex('destinationNode', [node.id])
      await table.deleteMany(received.map(({ id }) => id))
      // A question stays until it is answered, for whoever leads by then.
      return leads ? [...received, ...(await table.listByIndex('destinationNode', [LEADER]))] : received
    })
    for (const message of messages) this.handle(message)
  }

  private handle(message: NodeMessage): void {
    if (message.type === 'response') return this.settle(message)
    if (this.beingAnswered.has(message.id)) return

    const answer = async (work: Promise<unknown>) => {
      this.beingAnswered.add(message.id)
      // A failure becomes a string that can be stored: `Error('x')` travels as "Error: x", and
      // `settle` wraps that text in a new Error for the asker.
      const outcome = await work.then(
        result => ({ message: { result } }),
        (error: unknown) => ({ message: { error: String(error) }, isFailure: true }),
      )
      // The id is released even when the response could not be written. The question is then still
      // stored, and a later `consume` of the leader hands it out again.
      await this.respond(message, outcome).finally(() => this.beingAnswered.delete(message.id))
    }
    this.onMessage({
      ...message,
      answer: work => {
        answer(work).catch((error: unknown) => {
          if (error instanceof DatabaseClosedError) return
          console.error(`Database ${this.database} could not answer the message "${message.type}"`, error)
        })
      },
    })
  }

  private async respond({ id, sender }: NodeMessage, outcome: Partial<NodeMessage>): Promise<void> {
    const { connection, node } = this.open()
    await connection.write([NODE_MESSAGES, SYNC_NODES], {}, async transaction => {
      const table = transaction.table(NODE_MESSAGES)
      // Deleted together with the storing of the answer, so a question is never gone without its
      // answer while the asker is still registered. For an asker that is no longer registered, the
      // question just goes.
      await table.delete(id)
      if (!(await transaction.table(SYNC_NODES).get(sender))) return
      await table.put({ ...outcome, type: 'response', requestId: id, destinationNode: sender, sender: node.id })
    })
    this.onSent()
  }

  private settle({ requestId = 0, isFailure, message }: NodeMessage): void {
    // An answer that nobody here waits for, such as one to a notice, is dropped silently.
    const pending = this.pendingAnswers.get(requestId)
    const { result, error } = message as { result?: unknown; error?: string }
    this.pendingAnswers.delete(requestId)
    if (isFailure) pending?.reject(new Error(error))
    else pending?.resolve(result)
  }

  private open(): Access {
    const access = this.access()
    if (!access) throw new DatabaseClosedError(this.database)
    return access
  }
}
