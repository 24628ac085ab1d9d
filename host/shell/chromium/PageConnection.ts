import type { RawData, WebSocket } from 'ws'
import { decodeMessage, encodeMessage, type HostMessage, type PageMessage } from '../../../bridge/messages'
import { type HostEvent, keptEvents } from '../../../bridge/HostEvents'
import { scopedLogger } from '../../log/scopedLogger'

const log = scopedLogger('requests')

export interface PageRequests {
  has(channel: string): boolean
  answer(channel: string, payload: unknown): unknown
}

interface Owed {
  message: HostMessage
  settle(isDone: boolean): void
}

/** The host's end of a page's connection. It outlives the page: after a reload the new page connects to it. */
export class PageConnection {
  private socket: WebSocket | null = null
  /** Events that no page has taken yet, by receipt. */
  private readonly owed = new Map<number, Owed>()
  private lastReceipt = 0

  constructor(private readonly requests: PageRequests) {}

  accept(socket: WebSocket): void {
    this.socket = socket
    socket.on('message', (data, isBinary) => {
      const message = readFrame(data, isBinary) as PageMessage
      if ('taken' in message) this.settle(message.taken, !message.failed)
      else void this.answer(message)
    })
    for (const { message } of this.owed.values()) this.post(message)
  }

  send(event: HostEvent, data: unknown[]): void {
    if (keptEvents.has(event)) void this.keep(event, data)
    else this.post({ event, data })
  }

  /**
   * Repeats the event to each new page until one has taken it. Answers whether a page has done what the event asks for.
   */
  keep(event: HostEvent, data: unknown[]): Promise<boolean> {
    const receipt = ++this.lastReceipt
    const message = { event, data, receipt }
    this.post(message)
    return new Promise(settle => this.owed.set(receipt, { message, settle }))
  }

  close(): void {
    this.socket?.terminate()
    for (const receipt of this.owed.keys()) this.settle(receipt, false)
  }

  private settle(receipt: number, isDone: boolean): void {
    this.owed.get(receipt)?.settle(isDone)
    this.owed.delete(receipt)
  }

  post(message: HostMessage): void {
    this.socket?.send(encodeMessage(message))
  }

  private async answer({ id, channel, payload }: Extract<PageMessage, { channel: string }>): Promise<void> {
    // Without an id nobody waits for an answer, so the message is dropped where no part of the host listens.
    if (id === undefined && !this.requests.has(channel)) return

    const { socket } = this
    let answer: HostMessage
    try {
      const reply = await this.requests.answer(channel, payload)
      if (id === undefined) return
      answer = { id, reply }
    } catch (error) {
      if (id === undefined) return log.error(channel, error)
      answer = { id, error: error instanceof Error ? error.message : String(error) }
    }
    socket?.send(encodeMessage(answer))
  }
}

export function readFrame(data: RawData, isBinary: boolean): unknown {
  const bytes = Array.isArray(data) ? Buffer.concat(data) : (data as Buffer)
  return decodeMessage(isBinary ? bytes : bytes.toString('utf8'))
}
