import { readFile } from 'node:fs/promises'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Duplex } from 'node:stream'
import { factsPath, type PageFacts } from '../../../bridge/PageFacts'
import { portWorkerPath } from '../../../bridge/ports'
import { capturePath } from '../../../bridge/QuickCaptureBridge'
import { contentSecurityPolicy } from '@/shared/contentSecurityPolicy'
import type { DiskImages } from './DiskImages'
import type { PageSource } from './PageSource'
import { scopedLogger } from '../../log/scopedLogger'

const log = scopedLogger('pages')

/**
 * A made-up name that leads to this machine. So the pages count as secure, and the browser finds their databases again
 * when the port is another one.
 */
export const pageHost = 'velnor.localhost'
export const pageOrigin = `http://${pageHost}`

export interface PageServerOptions {
  source: PageSource
  images: DiskImages
  /** The services of this deployment, to which the pages may connect. */
  services: string[]
  /** Resolves when the window is prepared for its page. */
  beforePage(): Promise<unknown>
  /** What a page has to know before it begins. Null when it is not a page of our own that asks. */
  facts(request: IncomingMessage): PageFacts | null
  /** A page can hand a port to the host. This is the script of the worker that then carries the messages. */
  portWorker: string
  upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): Promise<void>
}

/** Serves the application's pages to the application's own browser. */
export async function startPageServer(options: PageServerOptions): Promise<{ port: number; close(): void }> {
  const server = createServer((request, response) => {
    answer(request, response, options).catch((error: unknown) => {
      log.error('Serve a page', error)
      response.destroy()
    })
  })
  server.on('upgrade', (request: IncomingMessage, socket: Duplex, head: Buffer) => {
    // The server no longer looks after this socket, and an error that nobody hears would end the process.
    socket.on('error', () => socket.destroy())
    if (!isOurs(request)) return void socket.destroy()
    options.upgrade(request, socket, head).catch((error: unknown) => {
      log.error('Accept a connection', error)
      socket.destroy()
    })
  })
  await new Promise<void>((started, failed) => server.once('error', failed).listen(0, '127.0.0.1', started))
  return {
    port: (server.address() as AddressInfo).port,
    close: () => {
      server.close()
      server.closeAllConnections()
    },
  }
}

/** Another web site can make a name of its own lead to this machine. But its visitors' browsers then send that name. */
function isOurs({ headers }: IncomingMessage): boolean {
  return headers.host === pageHost && (headers.origin === undefined || headers.origin === pageOrigin)
}

async function answer(request: IncomingMessage, response: ServerResponse, options: PageServerOptions): Promise<void> {
  if (request.url === factsPath) return answerFacts(response, options.facts(request))

  const { source, services } = options
  if (!isOurs(request)) return void response.writeHead(403).end()
  if (request.url?.startsWith(options.images.address)) return options.images.answer(request, response)

  const isPage = request.headers['sec-fetch-dest'] === 'document'
  // Every other address, such as "/auth/login", is a route of the main window's page.
  const page = isPage ? await source.page(`${request.url === capturePath ? capturePath : '/'}index.html`) : ''
  response.setHeader(
    'Content-Security-Policy',
    contentSecurityPolicy(page, [...services, ...(source.connections ?? [])]),
  )
  response.setHeader('Cross-Origin-Resource-Policy', 'same-origin')
  response.setHeader('Referrer-Policy', 'no-referrer')
  response.setHeader('X-Content-Type-Options', 'nosniff')
  if (request.url === portWorkerPath) {
    response.setHeader('Content-Type', 'text/javascript')
    return void response.end(await readFile(options.portWorker))
  }
  if (!isPage) return source.file(request, response)

  response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store' })
  // The head comes first, so that the browser loads the files that it names while the window is still being prepared.
  // No script of the page runs before the rest has come.
  const body = page.indexOf('<body>')
  response.write(page.slice(0, body))
  await options.beforePage()
  response.end(page.slice(body))
}

function answerFacts(response: ServerResponse, facts: PageFacts | null): void {
  response.writeHead(facts ? 200 : 403, { 'Content-Type': 'application/json', 'Cache-Control': 'no-store' })
  response.end(facts && JSON.stringify(facts))
}
