import type { Connection } from '../Connection'
import { DatabaseClosedError } from '../errors'
import { NODE_MESSAGES, SYNC_NODES } from '../schema'
import type { SyncNode } from './SyncNode'

export interface SendOptions {
  /** The sender waits for the answer. */
  wantReply?: boolean
  /** In an answer: the message that it answers. */
  requestId?: number
  /** In an answer: it reports a failure. */
  isFailure?: boolean
}

export interface NodeMessage extends SendOptions {
  id: number
  type: string
  message: unknown
  destinationNode: number
  sender: number
}

export interface IncomingMessage extends NodeMessage {
  resolve(result: unknown): void
  reject(error: unknown): void
}

interface Answer {
  resolve(result: unknown): void
  reject(error: Error): void
}

/** What the open instances of one database ask of each other. */
export class NodeMessages {
  private readonly pendingAnswers = new Map<number, Answer>()

  constructor(
    private readonly database: string,
    private readonly access: () => { connection: Connection; node: SyncNode } | null,
    private readonly onSent: () => void,
    private readonly onMessage: (message: IncomingMessage) => void,
  ) {}

  /** Resolves with the answer when one is wanted, else when the message is stored. */
  async send(type: string, message: unknown, destinationNode: number, options: SendOptions = {}): Promise<unknown> {
    const access = this.access()
    if (!access) {
      if (options.wantReply) throw new DatabaseClosedError(this.database)
      return undefined
    }

    const { connection, node } = access
    const { result: id } = await connection.write([NODE_MESSAGES, SYNC_NODES], {}, async transaction => {
      const nodes = transaction.table<SyncNode>(SYNC_NODES)
      const isThere = !options.wantReply || (await nodes.get(destinationNode)) !== null
      const [master] = isThere ? [] : await nodes.listByIndex('isMaster', [1])
      const row = { ...options, type, message, destinationNode: master?.id ?? destinationNode, sender: node.id }
      return transaction.table(NODE_MESSAGES).put(row)
    })
    const answer = options.wantReply ? this.awaitAnswer(id as number) : undefined
    this.onSent()
    return answer
  }

  /** To every open instance; to this one only when asked. */
  async broadcast(type: string, message: unknown, includingSelf: boolean): Promise<void> {
    const access = this.access()
    if (!access) return
    const { connection, node } = access
    const nodes = await connection.read([SYNC_NODES], transaction =>
      transaction.table<SyncNode>(SYNC_NODES).listByIndex('type', ['local']),
    )
    const receivers = nodes.filter(({ id }) => includingSelf || id !== node.id)
    await Promise.all(receivers.map(({ id }) => this.send(type, message, id)))
  }

  async consume(): Promise<void> {
    const access = this.access()
    if (!access) throw new DatabaseClosedError(this.database)
    const { connection, node } = access
    const { result: messages } = await connection.write([NODE_MESSAGES], {}, async transaction => {
      const table = transaction.table<NodeMessage>(NODE_MESSAGES)
      const received = await table.listByIndex('destinationNode', [node.id])
      await table.deleteMany(received.map(({ id }) => id))
      return received
    })
    for (const message of messages) this.handle(message)
  }

  private handle(message: NodeMessage): void {
    if (message.type === 'response') return this.settle(message)

    const answer = (payload: unknown, isFailure: boolean) => {
      const options = { requestId: message.id, isFailure }
      this.send('response', payload, message.sender, options).catch((error: unknown) => {
        console.error(`Database ${this.database} could not answer the message "${message.type}"`, error)
      })
    }
    this.onMessage({
      ...message,
      resolve: result => answer({ result }, false),
      reject: error => answer({ error: String(error) }, true),
    })
  }

  private awaitAnswer(id: number): Promise<unknown> {
    return new Promise((resolve, reject) => this.pendingAnswers.set(id, { resolve, reject }))
  }

  private settle({ requestId = 0, isFailure, message }: NodeMessage): void {
    const pending = this.pendingAnswers.get(requestId)
    const { result, error } = message as { result?: unknown; error?: string }
    this.pendingAnswers.delete(requestId)
    if (isFailure) pending?.reject(new Error(error))
    else pending?.resolve(result)
  }
}
