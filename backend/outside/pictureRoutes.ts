import { Readable } from 'node:stream'
import type { FastifyReply } from 'fastify'
import { z } from 'zod'
import { onlyForReader, picturesPath } from '@/shared/cloud/contract'
import type { Backend } from '../Backend'
import { read, Refusal } from '../http/Refusal'
import type { Settings } from '../settings'
import { readAll, streamOutside, takeParts } from './fetchOutside'
import { sendDrawing } from './sendDrawing'

export const withPicture = z.object({ url: z.string().max(4000) })

const longestDrawing = 30_000

/** Fetches pictures from foreign servers for browsers. On the desktop the host looks at them. */
export function pictureRoutes({ server, settings }: Backend): void {
  // Earlier versions of the application let the browser load the picture, without headers. They have to be redirected
  // where newer ones get a refusal.
  server.get(picturesPath, { config: { takesTokenInQuery: true } }, ({ query, headers }, reply) =>
    sendPicture(settings, read(withPicture, query).url, reply, !headers.authorization),
  )
}

export async function sendPicture(
  settings: Settings,
  address: string,
  reply: FastifyReply,
  followsRedirection = true,
): Promise<FastifyReply> {
  const answer = await streamOutside(settings, address, { headers: { Accept: 'image/*' } }).catch((error: unknown) => {
    if (error instanceof Refusal && error.statusCode === 403) return null
    throw error
  })
  // The picture lies in a private network, which only its reader can reach.
  if (!answer && !followsRedirection) throw new Refusal(onlyForReader, 'only the reader can reach it')
  if (!answer) return reply.redirect(new URL(address).href)

  const { status, headers, body } = answer
  if (status !== 200) {
    body.destroy()
    throw new Refusal(502, `the server answered ${status}`)
  }
  reply.headers({
    'Cache-Control': 'private, max-age=3600',
    // Anybody can have made the picture, and it comes from the web application's address. So its scripts must not run.
    'Content-Security-Policy': "sandbox; default-src 'none'; style-src 'unsafe-inline'",
  })
  const type = headers['content-type'] ?? 'application/octet-stream'
  if (!/svg|xml/i.test(type)) {
    // Browsers know a picture by its bytes, so its type need not be right. But a web page that was sent as one would
    // look like ours.
    return reply.type(/^image\//i.test(type) ? type : 'application/octet-stream').send(Readable.from(takeParts(body)))
  }

  const timer = setTimeout(() => body.destroy(), longestDrawing)
  return sendDrawing(await readAll(body).finally(() => clearTimeout(timer)), reply)
}
