import { type RawData, type WebSocket, WebSocketServer } from 'ws'
import { decodeMessage, encodeMessage, type HostMessage, type PageMessage } from '../../../bridge/messages'
import { type HostEvent, keptEvents } from '../../../bridge/HostEvents'
import type { HostPort } from '../../requests/RequestTable'
import { scopedLogger } from '../../log/scopedLogger'

const log = scopedLogger('requests')

export interface PageRequests {
  has(channel: string): boolean
  answer(channel: string, payload: unknown): unknown
  /** False when nobody takes ports of this name. */
  acceptPort(name: string, port: HostPort): boolean
}

/** A batch of images travels as one message. */
const largestMessage = 1024 ** 3

export const socketServer = new WebSocketServer({
  noServer: true,
  maxPayload: largestMessage,
  perMessageDeflate: false,
})

/** The host's end of a page's connection. It outlives the page: a reload connects anew. */
export class PageConnection {
  private socket: WebSocket | null = null
  private readonly ports = new Map<number, PortListeners>()
  /** Events that no page has taken yet, by receipt. */
  private readonly owed = new Map<number, HostMessage>()
  private lastReceipt = 0

  constructor(private readonly requests: PageRequests) {}

  accept(socket: WebSocket): void {
    this.closePorts()
    this.socket = socket
    socket.on('message', (data, isBinary) => {
      const message = decodeMessage(isBinary ? asBytes(data) : asBytes(data).toString('utf8')) as PageMessage
      if ('port' in message) this.receiveAtPort(message)
      else if ('taken' in message) this.owed.delete(message.taken)
      else void this.answer(message)
    })
    for (const message of this.owed.values()) this.post(message)
    socket.on('close', () => {
      if (this.socket === socket) this.closePorts()
    })
  }

  send(event: HostEvent, data: unknown[]): void {
    if (!keptEvents.has(event)) return this.post({ event, data })
    const receipt = ++this.lastReceipt
    const message = { event, data, receipt }
    this.owed.set(receipt, message)
    this.post(message)
  }

  close(): void {
    this.closePorts()
    this.socket?.terminate()
  }

  post(message: HostMessage): void {
    this.socket?.send(encodeMessage(message))
  }

  private async answer({ id, channel, payload }: Extract<PageMessage, { channel: string }>): Promise<void> {
    // What is only sent, to a part of the host that is not there, is dropped.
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

  private receiveAtPort(message: Extract<PageMessage, { port: number }>): void {
    const id = message.port
    if ('open' in message) return this.openPort(id, message.open)
    const listeners = this.ports.get(id)
    if ('message' in message) return listeners?.message?.(message.message)
    this.ports.delete(id)
    listeners?.close?.()
  }

  private openPort(id: number, name: string): void {
    const listeners: PortListeners = {}
    this.ports.set(id, listeners)
    const accepted = this.requests.acceptPort(name, {
      onMessage: listener => (listeners.message = listener),
      onClose: listener => (listeners.close = listener),
      post: message => this.post({ port: id, message }),
      close: () => {
        if (this.ports.delete(id)) this.post({ port: id, close: true })
      },
    })
    if (accepted) return
    this.ports.delete(id)
    this.post({ port: id, close: true })
  }

  private closePorts(): void {
    const open = [...this.ports.values()]
    this.ports.clear()
    for (const { close } of open) close?.()
  }
}

interface PortListeners {
  message?: (message: unknown) => void
  close?: () => void
}

function asBytes(data: RawData): Buffer {
  return Array.isArray(data) ? Buffer.concat(data) : Buffer.from(data as Buffer)
}
