import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import staticFiles from '@fastify/static'
import { escape } from 'lodash-es'
import type { RuntimeConfig } from '@/shared/config'
import { contentSecurityPolicy } from '@/shared/contentSecurityPolicy'
import type { Backend } from '../Backend'
import { forAnybody } from '../http/guardRoutes'
import { Refusal } from '../http/Refusal'

/** Serves the web application: the pages of the desktop, with a tag that tells them where the backend is. */
export function webRoutes({ server, settings, pages }: Backend): void {
  server.register(staticFiles, { serve: false, cacheControl: false })
  const served = new Set<string>()

  server.get<{ Params: { '*': string } }>('/*', forAnybody, async ({ params: { '*': path } }, reply) => {
    const folder = pages()
    if (!folder || path.startsWith('api/')) throw new Refusal(404, 'not found')
    served.add(folder)

    const origins = [settings.baseUrl, settings.chatService.url, settings.githubApiUrl].map(
      address => new URL(address).origin,
    )
    const isFile = /\.\w+$/.test(path) && path !== 'index.html'
    const page = isFile ? '' : await readFile(join(folder, 'index.html'), 'utf8')
    const home = findFolder(path)
    // Built files have a digest of their content in their names, so browsers may keep them. A file that is missing now
    // may be there after the next build. Safari would keep a page that is left, stopped in the middle of what it stores,
    // and the next one would have to wait for that.
    const otherwise = isFile ? 'no-cache' : 'no-store'
    reply.header('Cache-Control', home ? 'public, max-age=31536000, immutable' : otherwise)
    reply.header('Content-Security-Policy', contentSecurityPolicy(page, origins))
    if (isFile) return reply.sendFile(path, home ?? folder)

    const tag = `<meta name="deployment" content="${escape(JSON.stringify(deployment()))}" />`
    return reply.type('text/html').send(page.replace('</head>', () => `${tag}</head>`))
  })

  /** Finds the build that has this file. A page that was open before a newer build came still loads its own files. */
  function findFolder(path: string): string | undefined {
    if (!path.startsWith('assets/')) return undefined
    return [...served].findLast(folder => existsSync(join(folder, path)))
  }

  function deployment(): Partial<RuntimeConfig> {
    const { baseUrl, webUrl, githubApiUrl } = settings
    return {
      ...settings.deployment,
      baseUrl,
      githubApiUrl,
      feBaseUrl: webUrl,
      githubProxyUrl: `${baseUrl}/proxy/github`,
    }
  }
}
