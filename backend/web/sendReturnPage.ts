import type { FastifyReply } from 'fastify'
import { escape } from 'lodash-es'
import { contentSecurityPolicy } from '@/shared/contentSecurityPolicy'

/**
 * How the result gets into the application. Its own sign-in window has a bridge, which may come a moment after the
 * page. From a browser a link opens the application.
 */
const script = `
const { href, dataset: { method, result } } = document.querySelector('a')
let waited = 0
const timer = setInterval(() => {
  if (++waited === 30) location.href = href
  if (!window.hostBridge) return
  clearInterval(timer)
  hostBridge[method](result)
  hostBridge.closeExternalLogin()
}, 50)`

const style = `html { color-scheme: dark light; font: 15px system-ui; text-align: center } body { margin-top: 30vh }`

/** The page on which a sign-in ends that an installed application has begun. */
export function sendReturnPage(
  reply: FastifyReply,
  { action, method, result }: { action: string; method: 'login' | 'addIntegration'; result: string },
): FastifyReply {
  const link = `velnor://${Buffer.from(`${action}:${result}`).toString('base64')}`
  const page = `<!doctype html><meta name="viewport" content="width=device-width"><title>velnor</title>
<style>${style}</style>
<p><a href="${link}" data-method="${method}" data-result="${escape(result)}">Go back to velnor</a></p>
<p>You can close this page afterwards.</p>
<script>${script}</script>`
  return reply.type('text/html').header('Content-Security-Policy', contentSecurityPolicy(page, [])).send(page)
}
