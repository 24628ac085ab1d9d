import { promisify } from 'node:util'
import { gzip } from 'node:zlib'
import type { FastifyReply } from 'fastify'
import { hashOf } from '@/shared/contentSecurityPolicy'
import { escapeAttribute, escapeText } from '@/shared/pageHtml/escapeHtml'
import { localTimes } from './publicDates'
import { publicStyle } from './publicStyle'
import type { PublicHtml } from './writePublicPage'

const compress = promisify(gzip)
/** It answers an address at which nothing is published, or nothing any more. */
const nothing: PublicHtml = {
  title: 'Nothing is published here',
  description: '',
  body: '<p>The address is wrong, or its owner has withdrawn it.</p>',
}

/** Sends all that a browser needs in one answer. */
export async function sendPublicPage(reply: FastifyReply, html: PublicHtml | undefined): Promise<FastifyReply> {
  const { title, description, body } = html ?? nothing
  const hasTimes = body.includes('<time ')
  const hasDiagrams = body.includes('<pre class="diagram">')
  const about = escapeAttribute(description)
  const page = `<!doctype html>
<meta charset="utf-8">
<title>${escapeText(title)}</title>
<meta name="viewport" content="width=device-width">
<meta name="robots" content="noindex">
<meta name="description" content="${about}">
<meta property="og:title" content="${escapeAttribute(title)}">
<meta property="og:description" content="${about}">
<link rel="icon" href="/icon.svg">
<style>${publicStyle}</style>
<header><h1>${escapeText(title)}</h1></header>
<main>${body}</main>
${html ? '<footer>Published with velnor</footer>' : ''}
${hasTimes ? `<script>${localTimes}</script>` : ''}
${hasDiagrams ? '<script type="module" src="/diagrams.js"></script>' : ''}`

  const scripts = [hasTimes && hashOf(localTimes), hasDiagrams && "'self'"].filter(Boolean).join(' ') || "'none'"
  // The renderer of diagrams puts styles into each of them.
  const styles = hasDiagrams ? "'unsafe-inline'" : hashOf(publicStyle)
  const isCompressed = /\bgzip\b/.test(String(reply.request.headers['accept-encoding']))
  return reply
    .code(html ? 200 : 404)
    .type('text/html; charset=utf-8')
    .headers({
      // The browser asks each time, since a page may be withdrawn. With "no-store", "Back" would lead to the top.
      'Cache-Control': 'private, no-cache',
      'Content-Security-Policy':
        `default-src 'none'; script-src ${scripts}; style-src ${styles}; img-src 'self' data: https: http:; ` +
        "frame-src https://www.youtube.com/embed/; base-uri 'none'; form-action 'none'; frame-ancestors 'none'",
      Vary: 'Accept-Encoding',
      ...(isCompressed && { 'Content-Encoding': 'gzip' }),
    })
    .send(isCompressed ? await compress(page) : page)
}
