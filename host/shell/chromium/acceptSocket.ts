import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import { type WebSocket, WebSocketServer } from 'ws'

/** Bytes. A whole batch of images travels as one message. */
const largestMessage = 1024 ** 3

const server = new WebSocketServer({ noServer: true, maxPayload: largestMessage, perMessageDeflate: false })

export function acceptSocket(request: IncomingMessage, socket: Duplex, head: Buffer): Promise<WebSocket> {
  return new Promise(resolve => server.handleUpgrade(request, socket, head, resolve))
}
