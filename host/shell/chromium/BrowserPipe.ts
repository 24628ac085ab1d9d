import type { Readable, Writable } from 'node:stream'

export type Parameters = Record<string, unknown>
type Listener = (parameters: Parameters) => void

interface Message {
  id?: number
  sessionId?: string
  method?: string
  params?: Parameters
  result?: Parameters
  error?: { message: string }
}

interface Waiting {
  method: string
  resolve: (result: Parameters) => void
  reject: (error: Error) => void
}

/**
 * Commands to the browser and its events, over the two pipes that only this process holds. A small client of our own:
 * the usual libraries attach themselves to every worker of a page and hold each of them up while it starts.
 */
export class BrowserPipe {
  private readonly waiting = new Map<number, Waiting>()
  private readonly listeners = new Map<string, Listener[]>()
  private lastId = 0
  private unread: Buffer[] = []
  private hasEnded = false

  constructor(
    private readonly commands: Writable,
    answers: Readable,
  ) {
    answers.on('data', (chunk: Buffer) => this.read(chunk))
    answers.on('close', () => this.end())
    // A browser that has ended closes its pipes; `end` tells everyone who waits.
    commands.on('error', () => this.end())
    answers.on('error', () => this.end())
  }

  send(method: string, parameters: Parameters = {}, sessionId?: string): Promise<Parameters> {
    return new Promise((resolve, reject) => {
      if (this.hasEnded || this.commands.destroyed) return reject(new Error(`${method}: the browser has ended`))
      const id = ++this.lastId
      this.waiting.set(id, { method, resolve, reject })
      this.commands.write(`${JSON.stringify({ id, method, params: parameters, sessionId })}\0`)
    })
  }

  /** Hears events of one page's session, or without a session those of the browser itself. */
  on(event: string, listener: Listener, sessionId = ''): void {
    const key = `${sessionId} ${event}`
    this.listeners.set(key, [...(this.listeners.get(key) ?? []), listener])
  }

  forget(sessionId: string): void {
    for (const key of this.listeners.keys()) if (key.startsWith(`${sessionId} `)) this.listeners.delete(key)
  }

  /** The browser takes the end of its pipe as the order to end itself. */
  close(): void {
    this.commands.end()
  }

  private read(chunk: Buffer): void {
    let start = 0
    for (let end = chunk.indexOf(0); end !== -1; end = chunk.indexOf(0, start)) {
      const message = Buffer.concat([...this.unread, chunk.subarray(start, end)]).toString('utf8')
      this.unread = []
      start = end + 1
      this.receive(JSON.parse(message) as Message)
    }
    if (start < chunk.length) this.unread.push(chunk.subarray(start))
  }

  private receive({ id, sessionId = '', method, params = {}, result = {}, error }: Message): void {
    if (id === undefined) {
      for (const listener of this.listeners.get(`${sessionId} ${method}`) ?? []) listener(params)
      return
    }
    const caller = this.waiting.get(id)
    this.waiting.delete(id)
    if (error) caller?.reject(new Error(`${caller.method}: ${error.message}`))
    else caller?.resolve(result)
  }

  private end(): void {
    this.hasEnded = true
    for (const { method, reject } of this.waiting.values()) reject(new Error(`${method}: the browser has ended`))
    this.waiting.clear()
  }
}
