import { createReadStream } from 'node:fs'
import { readFile, stat } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { extname, join, resolve, sep } from 'node:path'

/** Where the application's pages come from: the folder of the build, or the development server. */
export interface PageSource {
  /** The page of one of the two windows, by the path of its file. */
  page(path: string): Promise<string>
  file(request: IncomingMessage, response: ServerResponse): void | Promise<void>
  /** Further addresses to which the pages may connect. */
  connections?: string[]
}

const contentTypes: Record<string, string> = {
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
}

export function builtPages(folder: string): PageSource {
  return {
    page: path => readFile(join(folder, path), 'utf8'),

    async file(request, response) {
      const path = pathInside(folder, request.url ?? '/')
      if (!path) return void response.writeHead(403).end()
      if (!(await isFile(path))) return void response.writeHead(404).end()

      response.setHeader('Content-Type', contentTypes[extname(path)] ?? 'application/octet-stream')
      // Names in "assets" change with their content; the browser keeps such scripts in compiled form as well.
      const kept = path.startsWith(join(folder, 'assets') + sep)
      response.setHeader('Cache-Control', kept ? 'max-age=31536000, immutable' : 'no-cache')
      createReadStream(path).pipe(response)
    },
  }
}

/** Null for an address that leads out of the folder, however it is written. */
function pathInside(folder: string, address: string): string | null {
  try {
    const [path] = address.split(/[?#]/)
    const file = resolve(folder, `.${decodeURIComponent(path!)}`)
    return file.startsWith(folder + sep) ? file : null
  } catch {
    return null
  }
}

async function isFile(path: string): Promise<boolean> {
  return stat(path).then(
    entry => entry.isFile(),
    () => false,
  )
}
