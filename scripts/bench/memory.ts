import { readdirSync, readFileSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import puppeteer from 'puppeteer-core'
import { findBrowser } from '../../host/shell/chromium/findBrowser'
import type { Application } from '../../tests/harness/startApplication'
import { figuresOfOneRun } from './yardstick/figuresOfOneRun'
import { awaitYardstickPages } from './yardstick/openYardstickVault'
import { reopenYardstickVault } from './yardstick/reopenYardstickVault'

/** What is loaded after the pages, such as the search, counts too; then the browser tidies up by itself. */
const untilSettled = 45_000

let application: Application
let emptyBrowser: number

/** In megabytes, of the processes that this one started, at any depth. What several share counts in equal parts. */
function memoryBelow(id: number | string): number {
  try {
    const children = readdirSync(`/proc/${id}/task`)
      .flatMap(thread => readFileSync(`/proc/${id}/task/${thread}/children`, 'utf8').split(' '))
      .filter(Boolean)
    const own =
      id === process.pid ? 0 : Number(/^Pss:\s+(\d+)/m.exec(readFileSync(`/proc/${id}/smaps_rollup`, 'utf8'))?.[1] ?? 0)
    return children.reduce((sum, child) => sum + memoryBelow(child), own / 1024)
  } catch {
    // It ended while it was looked at.
    return 0
  }
}

async function measureEmptyBrowser(): Promise<number> {
  const browser = await puppeteer.launch({ executablePath: findBrowser() ?? undefined, args: ['--no-sandbox'] })
  await wait(3000)
  const size = memoryBelow(process.pid)
  await browser.close()
  return size
}

async function measureStart() {
  await application.restart()
  let peak = 0
  const watch = setInterval(() => (peak = Math.max(peak, memoryBelow(process.pid))), 250)
  await awaitYardstickPages(application)
  await wait(untilSettled)
  clearInterval(watch)
  return { memory: memoryBelow(process.pid) - emptyBrowser, 'memory-peak': peak - emptyBrowser }
}

const figures = figuresOfOneRun(
  [
    { name: 'memory', unit: 'MB', aim: { atMost: 200 } },
    { name: 'memory-peak', unit: 'MB', aim: { atMost: 480 } },
  ],
  {
    runs: 3,
    async prepare() {
      emptyBrowser = await measureEmptyBrowser()
      application = await reopenYardstickVault()
    },
    measure: measureStart,
    finish: () => application.remove(),
  },
)

// Other systems don't tell a process's share of the memory.
export default process.platform === 'linux' ? figures : []
