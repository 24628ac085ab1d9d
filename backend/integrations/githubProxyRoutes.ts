/*
 * Forwards GET and POST requests below one path to the server named in the `github-url` header,
 * then returns its status, body and a few chosen headers. The caller sends address and token with
 * each request.
 */
import { pick } from 'lodash-es'
import { z } from 'zod'
import { ENTERPRISE_API_PATH } from '@/shared/github/constants'
import type { Backend } from '../Backend'
import { read } from '../http/Refusal'
import { fetchOutside } from '../outside/fetchOutside'

const root = '/proxy/github'
/**
 * A `?` or `#` in the address would turn the path appended to it into a query or fragment, so
 * neither is accepted.
 */
const headersShape = z.object({
  'github-url': z
    .string()
    .max(500)
    .regex(/^[^?#]+$/)
    .endsWith(ENTERPRISE_API_PATH),
  'github-token': z.string().max(500),
  accept: z.string().default('application/json'),
})
const passedHeaders = ['link', 'retry-after', 'x-ratelimit-remaining', 'x-ratelimit-reset']

/** Passes on the web application's requests to a GitHub Enterprise server, which takes none from a browser. */
export function githubProxyRoutes({ server, settings }: Backend): void {
  server.route({
    method: ['GET', 'POST'],
    url: `${root}/*`,
    async handler({ method, url, headers, body }, reply) {
      const { 'github-url': api, 'github-token': token, accept } = read(headersShape, headers)
      // The slice keeps the query too: `/proxy/github/user?page=2` adds `/user?page=2`. An address
      // without a scheme gets https.
      const address = (api.includes('://') ? api : `https://${api}`) + url.slice(root.length)
      const answer = await fetchOutside(settings, address, {
        method,
        headers: { Accept: accept, Authorization: token, 'Content-Type': 'application/json' },
        body: JSON.stringify(body),
      })
      return reply
        .code(answer.status)
        .headers({ ...pick(answer.headers, passedHeaders), 'Access-Control-Expose-Headers': passedHeaders.join(', ') })
        .header('Cache-Control', 'no-store')
        .type('application/json')
        .send(answer.body)
    },
  })
}
