import { z } from 'zod'
import type { Backend } from '../Backend'
import { read, Refusal } from '../http/Refusal'
import { fetchOutside } from './fetchOutside'

const withUrl = z.object({ url: z.string().max(4000) })

/** Calendar feeds allow no browser to fetch them. */
export function feedRoutes({ server, settings }: Backend): void {
  server.get('/api/integrations/ics/proxy', async ({ query }, reply) => {
    const { status, body } = await fetchOutside(settings, read(withUrl, query).url.replace(/^webcal:/i, 'https:'))
    // The feed's own 401 must not look like ours.
    if (status !== 200) throw new Refusal(502, `the feed answered ${status}`)
    return reply.type('text/plain; charset=utf-8').send(body)
  })
}
