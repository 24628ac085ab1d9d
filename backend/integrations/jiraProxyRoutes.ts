import { pick } from 'lodash-es'
import { z } from 'zod'
import { JIRA_PROXY_PATH } from '@/shared/jira/addresses'
import type { Backend } from '../Backend'
import { read, Refusal } from '../http/Refusal'
import { fetchOutside, streamOutside } from '../outside/fetchOutside'

const mirroredPath = /^\/(?:oauth\/token\/accessible-resources$|ex\/jira\/[\w-]+\/rest\/api\/)/
const mediaPath = /\/rest\/api\/\d\/(?:attachment\/(?:content|thumbnail)|universal_avatar)\//
/** With these a film can be watched from its middle. */
const mediaHeaders = ['accept-ranges', 'content-length', 'content-range']
const tokenShape = z.string().regex(/^[!-~]+$/)

/** Passes on the web application's requests to Jira, which takes none from a browser. */
export function jiraProxyRoutes({ server, settings }: Backend): void {
  server.route({
    method: ['GET', 'POST', 'PUT'],
    url: `${JIRA_PROXY_PATH}/*`,
    // The browser loads pictures itself, and then sends no headers of ours.
    config: { takesTokenInQuery: true },
    async handler({ method, url, headers, body }, reply) {
      const { pathname, searchParams: query } = new URL(url.slice(JIRA_PROXY_PATH.length), 'http://jira')
      if (!mirroredPath.test(pathname)) throw new Refusal(404, 'not found')
      const isMedia = method === 'GET' && mediaPath.test(pathname)
      const token = read(tokenShape, headers['x-jira-token'] ?? (isMedia && query.get('accessToken')))
      query.delete('token')
      query.delete('accessToken')

      const ask = isMedia ? streamOutside : fetchOutside
      const answer = await ask(settings, `${settings.jiraApiUrl}${pathname}?${query}`, {
        method,
        headers: {
          Accept: isMedia ? '*/*' : 'application/json',
          Authorization: `Bearer ${token}`,
          'Content-Type': 'application/json',
          ...(isMedia && headers.range && { Range: headers.range }),
        },
        body: JSON.stringify(body),
      })
      return reply
        .code(answer.status)
        .headers({
          ...pick(answer.headers, ['retry-after', ...(isMedia ? mediaHeaders : [])]),
          'X-Jira-Answer': 'true',
          'Access-Control-Expose-Headers': 'X-Jira-Answer, Retry-After',
          'Cache-Control': isMedia && answer.status === 200 ? 'private, max-age=3600' : 'no-store',
          // Anybody can have made the attachment, and it comes from the application's address. No script in it may run.
          'Content-Security-Policy': "sandbox; default-src 'none'; style-src 'unsafe-inline'",
          'X-Content-Type-Options': 'nosniff',
        })
        .type(answer.headers['content-type'] ?? 'application/octet-stream')
        .send(answer.body)
    },
  })
}
