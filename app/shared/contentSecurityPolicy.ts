import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToBase64, toBytes } from './bytes'

/**
 * What a page and its workers may load. Scripts come only from the application; the boot page's own script stands in
 * the page and is allowed by its hash. For any other file, such as a worker's script, the page is empty.
 */
export function contentSecurityPolicy(page: string, connections: string[]): string {
  const inlineScripts = [...page.matchAll(/<script>([^]*?)<\/script>/g)].map(([, script]) => hashOf(script!))
  const sockets = connections.filter(origin => origin.startsWith('http:')).map(origin => origin.replace('http', 'ws'))
  // The browser keeps the script of a worker with its policy, also when the services have other addresses by then.
  const reachable = page ? [...connections, ...sockets] : ['http:', 'ws:']
  return Object.entries({
    'default-src': "'none'",
    'script-src': ["'self'", "'wasm-unsafe-eval'", ...inlineScripts].join(' '),
    'worker-src': "'self'",
    // The editor and the diagrams set styles of their own on single elements.
    'style-src': "'self' 'unsafe-inline'",
    'img-src': "'self' data: blob: https: http:",
    'media-src': "'self' data: blob: https:",
    'font-src': "'self' data:",
    'connect-src': ["'self'", 'data:', 'blob:', 'https:', 'wss:', ...reachable].join(' '),
    'frame-src': 'https://www.youtube.com/embed/',
    'base-uri': "'none'",
    'form-action': "'none'",
    'frame-ancestors': "'none'",
  })
    .map(directive => directive.join(' '))
    .join('; ')
}

/** Names a script or a style that stands in a page. */
export function hashOf(script: string): string {
  return `'sha256-${bytesToBase64(sha256(toBytes(script)))}'`
}
