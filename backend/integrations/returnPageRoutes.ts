import type { FastifyReply } from 'fastify'
import { escape } from 'lodash-es'
import { z } from 'zod'
import { contentSecurityPolicy } from '@/shared/contentSecurityPolicy'
import type { Backend } from '../Backend'
import { forAnybody } from '../http/guardRoutes'
import { read } from '../http/Refusal'
import { connectable } from './connectable'

/** The fields that are handed to the application, in their order behind the service's name. */
const handedOver = {
  github: ['access_token', 'state'],
  jira: ['access_token', 'refresh_token', 'expiry_date', 'vaultId'],
  linear: ['access_token', 'expiry_date', 'vaultId'],
}
const accounts = new Map([
  ['jira', 'Jira account'],
  ['gcal', 'Google Calendar account'],
])
const queryShape = z.record(z.string(), z.string())

/**
 * How the result gets from this page into the application. A pop-up tells the window that opened it. The application's
 * own sign-in window has a bridge, which may come a moment after the page. In any other browser a link opens the
 * application.
 */
const script = `
const link = document.querySelector('a')
const { message, origin, authString } = link.dataset
history.replaceState(null, '', location.pathname)
function useBridge() {
  if (!window.hostBridge) return false
  if (authString) hostBridge.addIntegration(authString)
  hostBridge.closeExternalLogin()
  return true
}
link.addEventListener('click', event => useBridge() && event.preventDefault())
if (window.opener) {
  opener.postMessage(message, origin)
  if (!authString) addEventListener('pagehide', () => opener?.postMessage('popupClosed', origin))
} else {
  let waited = 0
  const timer = setInterval(() => {
    if (useBridge()) clearInterval(timer)
    else if (++waited === 30) location.replace(link.href)
  }, 50)
}`

const style = `
html { color-scheme: dark light; font: 15px/1.5 system-ui; text-align: center }
html { background: light-dark(#f3f4f6, #16171a); color: light-dark(#1e2026, #e7e8eb) }
body { max-width: 420px; margin: 22vh auto 0; padding: 0 24px }
h1 { font-size: 20px }
a { display: inline-block; margin-top: 12px; padding: 8px 20px; border-radius: 6px; font-weight: 600 }
a { background: light-dark(#38afb7, #64d7de); color: #000; text-decoration: none }`

const errorPicture = `<svg role="img" aria-label="error" width="64" height="64" viewBox="0 0 24 24" fill="none"
  stroke="#e5534b" stroke-width="1.5" stroke-linecap="round"><circle cx="12" cy="12" r="10"/><path d="M12 7v6m0 4v.01"/></svg>`

/**
 * The pages on which connecting an account ends. They are plain pages, since the application is open elsewhere. The
 * backend sends them at the very address to which the service returns: an address of their own would hold the tokens.
 */
export function returnPageRoutes(backend: Backend): void {
  const { server } = backend
  for (const page of [...Object.keys(handedOver), 'success']) {
    server.get(`/integrations/${page}`, forAnybody, ({ query }, reply) =>
      sendFinished(backend, reply, page, read(queryShape, query)),
    )
  }
  server.get('/integrations/error', forAnybody, ({ query }, reply) => sendError(reply, read(queryShape, query)))
}

/** Hands over what the application needs, with the fields that the page has in its query. */
export function sendFinished(
  backend: Backend,
  reply: FastifyReply,
  page: string,
  values: Record<string, string>,
): FastifyReply {
  if (page === 'success') {
    const { type = '', ticket, vaultId } = values
    const authString = ticket && `google_calendar&${ticket}&${vaultId}`
    return sendSuccess(backend, reply, accounts.get(type) ?? 'Integration', authString)
  }
  if (!values.access_token) return sendError(reply, { type: page })
  const fields = handedOver[page as keyof typeof handedOver]
  const authString = [page, ...fields.map(field => values[field] ?? '')].join('&')
  return sendSuccess(backend, reply, `${connectable[page]!.name} account`, authString)
}

function sendSuccess({ settings }: Backend, reply: FastifyReply, account: string, authString = ''): FastifyReply {
  const message = authString ? `integration-add:${authString}` : 'integration-success'
  const appRedirect = `velnor://${authString ? Buffer.from(message).toString('base64') : message}`
  return send(
    reply,
    `<img src="/icon.svg" alt="velnor logo" width="64" height="64">
<h1>${account} authorised. Return to velnor to finish integration.</h1>
<a href="${appRedirect}" data-message="${escape(message)}" data-auth-string="${escape(authString)}"
  data-origin="${escape(new URL(settings.webUrl).origin)}">Open velnor</a>
<script>${script}</script>`,
  )
}

function sendError(reply: FastifyReply, { type = '', reason }: Record<string, string>): FastifyReply {
  const name = Object.hasOwn(connectable, type) ? connectable[type]!.name : 'the account'
  const advice = reason === 'keys' ? `This server has no keys for signing in at ${name}.` : 'Please try again.'
  return send(reply, `${errorPicture}<h1>Unable to connect ${name}.</h1><p>${advice}</p>`)
}

function send(reply: FastifyReply, body: string): FastifyReply {
  const page = `<!doctype html><html lang="en"><meta name="viewport" content="width=device-width"><title>velnor</title>
<style>${style}</style>${body}`
  return reply
    .type('text/html; charset=utf-8')
    .headers({ 'Cache-Control': 'no-store', 'Referrer-Policy': 'no-referrer' })
    .header('Content-Security-Policy', contentSecurityPolicy(page, []))
    .send(page)
}
