import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'
import puppeteer, { type Page } from 'puppeteer-core'
import { findBrowser } from '../../../host/shell/chromium/findBrowser'

const root = fileURLToPath(new URL('../../../', import.meta.url))
const scripts: Record<string, string> = {
  '/page.js': 'scripts/bench/databasePage/page.ts',
  '/bareWorker.js': 'scripts/bench/databasePage/bareWorker.ts',
  '/worker.js': 'workers/database/worker.ts',
}

async function bundle(entry: string): Promise<string> {
  const alias = { '@': `${root}app` }
  const result = await build({ entryPoints: [root + entry], bundle: true, write: false, format: 'iife', alias })
  return result.outputFiles[0]!.text
}

/** The database worker alone, in a browser of its own. */
export async function openDatabasePage(): Promise<{ page: Page; close(): Promise<void> }> {
  const texts = new Map<string, string>()
  for (const [path, entry] of Object.entries(scripts)) texts.set(path, await bundle(entry))

  const server = createServer((request, response) => {
    const script = texts.get(request.url ?? '')
    response.setHeader('Content-Type', script ? 'text/javascript' : 'text/html')
    response.end(script ?? '<!doctype html><script src="/page.js"></script>')
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')

  const args = [
    '--no-first-run',
    '--disable-background-networking',
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  ]
  const executablePath = findBrowser() ?? undefined
  const browser = await puppeteer.launch({ executablePath, pipe: true, protocolTimeout: 600_000, args })
  const page = await browser.newPage()
  await page.goto(`http://localhost:${(server.address() as AddressInfo).port}/`)
  const close = async () => {
    await browser.close()
    server.close()
  }
  return { page, close }
}
