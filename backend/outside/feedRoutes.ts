import { z } from 'zod'
import type { Backend } from '../Backend'
import { read, Refusal } from '../http/Refusal'
import { fetchOutside } from './fetchOutside'

const withUrl = z.object({ url: z.string().max(4000) })

/** Fetches calendar feeds for browsers, which may not ask other servers for them. */
export function feedRoutes({ server, settings }: Backend): void {
  server.get('/api/integrations/ics/proxy', async ({ query }, reply) => {
    const { status, body } = await fetchOutside(settings, read(withUrl, query).url.replace(/^webcal:/i, 'https:'))
    // Passed on as it is, a 401 would tell the application that its own token has ended.
    if (status !== 200) throw new Refusal(502, `the feed answered ${status}`)
    return reply.type('text/plain; charset=utf-8').send(body)
  })
}
