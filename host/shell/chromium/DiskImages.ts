import { randomBytes } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { extname, isAbsolute, resolve } from 'node:path'

const imageTypes: Record<string, string> = {
  '.png': 'image/png',
  '.apng': 'image/apng',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.bmp': 'image/bmp',
  '.webp': 'image/webp',
  '.avif': 'image/avif',
  '.heic': 'image/heic',
  '.tiff': 'image/tiff',
  '.ico': 'image/x-icon',
  '.svg': 'image/svg+xml',
}

/** Hands images on disk to the application's pages. */
export class DiskImages {
  /** Every program on this machine can reach the port, but only our own pages are told this part of the address. */
  readonly address = `/vault-files/${randomBytes(24).toString('hex')}/`
  mayServe: (path: string, isPasted: boolean) => Promise<boolean> = () => Promise.resolve(false)

  async answer({ url = '' }: IncomingMessage, response: ServerResponse): Promise<void> {
    const [path = '', query] = url.slice(this.address.length).split('?')
    const image = await this.read(path, query === 'pasted').catch(() => null)
    if (!image) return void response.writeHead(404).end()
    response.writeHead(200, {
      'Content-Type': image.type,
      'Cache-Control': 'no-store',
      // An SVG drawing can hold scripts, which would run if its address were opened as a page.
      'Content-Security-Policy': "default-src 'none'; style-src 'unsafe-inline'; sandbox",
      'Cross-Origin-Resource-Policy': 'same-origin',
      'X-Content-Type-Options': 'nosniff',
    })
    response.end(image.bytes)
  }

  private async read(encodedPath: string, isPasted: boolean): Promise<{ type: string; bytes: Uint8Array } | null> {
    const written = decodeURIComponent(encodedPath)
    const path = resolve(written)
    const type = imageTypes[extname(path).toLowerCase()]
    if (!type || !isAbsolute(written) || !(await this.mayServe(path, isPasted))) return null
    return { type, bytes: await readFile(path) }
  }
}
