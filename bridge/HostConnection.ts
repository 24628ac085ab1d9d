import type { HostChannel, HostRequests } from './HostRequests'
import type { HostEvent } from './HostEvents'
import type { Taken } from './HostEventTable'
import { decodeMessage, encodeMessage, type HostMessage, type PageMessage } from './messages'
import type { WindowReports } from './PageFacts'
import { type PortHandOver, portWorkerPath } from './ports'

interface Waiting {
  resolve: (reply: never) => void
  reject: (error: Error) => void
}

/** Carries requests to the host and events from it. It opens by itself, and again should it ever break. */
export class HostConnection {
  private socket!: WebSocket
  private unsent: (string | Uint8Array<ArrayBuffer>)[] = []
  private readonly waiting = new Map<number, Waiting>()
  private readonly receipts = new Set<number>()
  private lastId = 0
  /** What the browser shows, by the host's numbers. */
  private readonly notifications = new Map<number, Notification>()

  constructor(
    private readonly secret: string,
    private readonly onEvent: (event: HostEvent, data: unknown[], taken?: Taken) => void,
  ) {
    this.open()
  }

  request<Channel extends HostChannel>(
    channel: Channel,
    payload: HostRequests[Channel]['payload'],
  ): Promise<HostRequests[Channel]['reply']> {
    return new Promise((resolve, reject) => {
      const id = ++this.lastId
      this.waiting.set(id, { resolve, reject })
      this.post({ id, channel, payload })
    })
  }

  send<Channel extends HostChannel>(channel: Channel, payload: HostRequests[Channel]['payload']): void {
    this.post({ channel, payload })
  }

  report<Report extends keyof WindowReports>(report: Report, value: WindowReports[Report]): void {
    this.post({ channel: `report:${report}`, payload: value })
  }

  /**
   * From here on everything that arrives at the port goes to the host, and the other way round. Whole folders travel
   * this way, so a thread of its own does the work and the window stays quick.
   */
  handOver(name: string, port: MessagePort): void {
    const request: PortHandOver = { name, secret: this.secret }
    new Worker(portWorkerPath, { name: 'port' }).postMessage(request, [port])
  }

  private open(): void {
    this.socket = new WebSocket(`ws://${location.host}`, this.secret)
    this.socket.binaryType = 'arraybuffer'
    let wasOpen = false
    this.socket.onopen = () => {
      wasOpen = true
      for (const message of this.unsent.splice(0)) this.socket.send(message)
    }
    this.socket.onmessage = ({ data }: MessageEvent<string | ArrayBuffer>) => {
      this.receive(decodeMessage(typeof data === 'string' ? data : new Uint8Array(data)) as HostMessage)
    }
    this.socket.onclose = () => {
      if (wasOpen) this.giveUpRequests()
      setTimeout(() => this.open(), 250)
    }
  }

  /** Nobody knows what became of those on the way. */
  private giveUpRequests(): void {
    for (const { reject } of this.waiting.values()) reject(new Error('The connection to the host was interrupted'))
    this.waiting.clear()
  }

  private post(message: PageMessage): void {
    const data = encodeMessage(message)
    if (this.socket.readyState === WebSocket.OPEN) this.socket.send(data)
    else this.unsent.push(data)
  }

  private receive(message: HostMessage): void {
    if ('event' in message) return this.receiveEvent(message)
    if ('notification' in message) return this.showNotification(message)

    const caller = this.waiting.get(message.id)
    this.waiting.delete(message.id)
    if ('error' in message) caller?.reject(new Error(message.error))
    else caller?.resolve(message.reply as never)
  }

  private receiveEvent({ event, data, receipt }: Extract<HostMessage, { event: HostEvent }>): void {
    if (receipt === undefined) return this.onEvent(event, data)
    // After an interruption the host sends again what was not taken yet.
    if (this.receipts.has(receipt)) return
    this.receipts.add(receipt)
    this.onEvent(event, data, failed => this.post({ taken: receipt, failed }))
  }

  private showNotification({ notification, title, ...options }: Extract<HostMessage, { notification: number }>): void {
    this.notifications.get(notification)?.close()
    this.notifications.delete(notification)
    if (title === undefined) return
    const shown = new Notification(title, options)
    shown.onclick = () => this.report('notification', notification)
    this.notifications.set(notification, shown)
  }
}
