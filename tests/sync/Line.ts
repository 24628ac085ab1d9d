import { once } from 'node:events'
import { createServer, request as forward, type IncomingMessage, type ServerResponse } from 'node:http'
import { connect, type AddressInfo, type Socket } from 'node:net'
import { buffer } from 'node:stream/consumers'
import { setTimeout as wait } from 'node:timers/promises'

const PACKET = 16_384

export interface SeenRequest {
  method: string
  path: string
  body: string
}

/** A status in place of the backend's answer; with 0 the line is dropped. With `afterwards` the backend has done what it was asked all the same. */
export interface Fault {
  status: number
  afterwards?: boolean
}

/** What lies between one device and the backend. It can be cut, it can answer wrongly, and it sees every request. */
export class Line {
  url = ''
  readonly requests: SeenRequest[] = []
  fault: (request: SeenRequest) => Fault | undefined = () => undefined
  /** What happens before the request goes on. */
  before: (request: SeenRequest) => Promise<void> = () => Promise.resolve()
  /** In both directions together. Of several that send at a time each gets its share. */
  bytesPerSecond = Infinity
  private freeAt = 0
  private isCut = false
  private readonly sockets = new Set<Socket>()
  private readonly server = createServer((request, response) => void this.pass(request, response).catch(() => {}))

  private constructor(private readonly backendUrl: string) {}

  static async lay(backendUrl: string): Promise<Line> {
    const line = new Line(backendUrl)
    line.server.on('connection', socket => line.accept(socket))
    line.server.on('upgrade', (request, socket) => line.upgrade(request, socket as Socket))
    await once(line.server.listen(0, '127.0.0.1'), 'listening')
    line.url = `http://127.0.0.1:${(line.server.address() as AddressInfo).port}`
    return line
  }

  /** The requests that change a record. */
  get writes(): SeenRequest[] {
    return this.requests.filter(
      ({ method, path }) => method !== 'GET' && !/\/(initialize|auth|lost|returned|socket\.io)\b/.test(path),
    )
  }

  cut(): void {
    this.isCut = true
    for (const socket of this.sockets) socket.destroy()
  }

  mend(): void {
    this.isCut = false
  }

  remove(): void {
    this.cut()
    this.server.close()
  }

  private accept(socket: Socket): void {
    if (this.isCut) return void socket.destroy()
    this.sockets.add(socket)
    socket.on('close', () => this.sockets.delete(socket)).on('error', () => {})
  }

  private async pass(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { method = '', url: path = '', headers } = request
    const body = await buffer(request)
    const seen = { method, path, body: body.toString() }
    this.requests.push(seen)
    await this.before(seen)
    await this.carry(body.length)
    const fault = path.startsWith('/socket.io') ? undefined : this.fault(seen)
    const fail = ({ status }: Fault) => void (status ? response.writeHead(status).end('{}') : response.destroy())
    if (fault && !fault.afterwards) return fail(fault)

    const passed = forward(this.backendUrl + path, { method, headers, agent: false }, answer => {
      if (fault) return fail(fault)
      response.writeHead(answer.statusCode!, answer.headers)
      this.answer(answer, response).catch(() => response.destroy())
    })
    passed.on('error', () => response.destroy()).end(body)
  }

  private async answer(answer: IncomingMessage, response: ServerResponse): Promise<void> {
    for await (const chunk of answer as AsyncIterable<Buffer>) {
      await this.carry(chunk.length)
      response.write(chunk)
    }
    response.end()
  }

  private async carry(bytes: number): Promise<void> {
    if (this.bytesPerSecond === Infinity) return
    for (let left = bytes; left > 0; left -= PACKET) {
      const duration = (Math.min(left, PACKET) / this.bytesPerSecond) * 1000
      this.freeAt = Math.max(this.freeAt, Date.now()) + duration
      await wait(this.freeAt - Date.now())
    }
  }

  private upgrade({ url, headers }: IncomingMessage, socket: Socket): void {
    const { hostname, port } = new URL(this.backendUrl)
    const backend = connect(Number(port), hostname)
    const lines = Object.entries(headers).map(([name, value]) => `${name}: ${String(value)}\r\n`)
    backend.write(`GET ${url} HTTP/1.1\r\n${lines.join('')}\r\n`)
    backend.on('error', () => {}).on('close', () => socket.destroy())
    socket.on('close', () => backend.destroy())
    socket.pipe(backend).pipe(socket)
  }
}
