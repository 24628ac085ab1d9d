import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { chmod, mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import puppeteer from 'puppeteer-core'
import { findBrowser } from '../../host/shell/chromium/findBrowser'
import type { Figure } from './Figure'

let folder: string
let portFile: string
let timeFile: string
let environment: NodeJS.ProcessEnv

/** The browser's own word on when the application's first screen was painted; the boot page has nothing that counts. */
async function timeOfFirstScreen(): Promise<number> {
  const port = (await readFile(portFile, 'utf8')).split('\n')[0]
  const browser = await puppeteer.connect({ browserURL: `http://127.0.0.1:${port}`, defaultViewport: null })
  const [page] = await browser.pages()
  const time = await page!.evaluate(
    () =>
      new Promise<number>(resolve => {
        const observer = new PerformanceObserver(list => {
          resolve(performance.timeOrigin + list.getEntries()[0]!.startTime)
        })
        observer.observe({ type: 'largest-contentful-paint', buffered: true })
      }),
  )
  await browser.disconnect()
  return time
}

async function startOnce(): Promise<number> {
  // A shell leaves a file to show the time, and goes over into the command: a process as large as this one takes a while
  // to start another, which no person's shell does.
  const call = ['npm', 'start', '--', '--headless', '--profile', folder]
  const command = spawn('sh', ['-c', `: > '${timeFile}'; exec "$@"`, 'sh', ...call], {
    env: environment,
    stdio: 'ignore',
    detached: true,
  })
  while (!existsSync(portFile)) await wait(100)
  // Nothing looks on while the page loads.
  await wait(2000)
  const shownAt = await timeOfFirstScreen()
  process.kill(-command.pid!, 'SIGTERM')
  await once(command, 'exit')
  await rm(portFile)
  return shownAt - (await stat(timeFile)).mtimeMs
}

const start: Figure = {
  name: 'start',
  unit: 'ms',
  aim: { atMost: 1000 },
  runs: 5,
  async prepare() {
    folder = await mkdtemp(join(tmpdir(), 'velnor-bench-'))
    portFile = join(folder, 'browser/DevToolsActivePort')
    timeFile = join(folder, 'started')
    const browser = join(folder, 'browser.sh')
    await writeFile(browser, `#!/bin/sh\nexec "${findBrowser()}" --remote-debugging-port=0 "$@"\n`)
    await chmod(browser, 0o755)
    // With certificates of its own to read, which no person's machine has, Node takes twice as long to start.
    environment = { ...process.env, NODE_EXTRA_CA_CERTS: undefined, VELNOR_BROWSER: browser }
    await startOnce()
  },
  measure: startOnce,
  finish: () => rm(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 }),
}
export default start
