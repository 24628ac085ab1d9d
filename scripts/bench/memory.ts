import { readFile } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'
import type { Figure } from './Figure'
import { awaitYardstickPages, openYardstickVault, type OpenYardstick } from './yardstick/openYardstickVault'

let yardstick: OpenYardstick

/** What is loaded after the pages, such as the search, counts too. */
const untilQuiet = 8000

/** Of the process that the window shares with its workers, without what every process of the browser has in common. */
async function privateMemory(): Promise<number> {
  const browser = await yardstick.application.page.browser().target().createCDPSession()
  const { processInfo } = await browser.send('SystemInfo.getProcessInfo')
  const windows = processInfo.filter(({ type }) => type === 'renderer')
  if (windows.length === 0) throw new Error('The browser names no process of a window')
  const sizes = await Promise.all(windows.map(({ id }) => privateMemoryOf(id)))
  return sizes.reduce((sum, size) => sum + size, 0)
}

async function privateMemoryOf(processId: number): Promise<number> {
  const kilobytes = (await readFile(`/proc/${processId}/smaps_rollup`, 'utf8')).matchAll(/^Private_\w+:\s+(\d+) kB$/gm)
  return [...kilobytes].reduce((sum, [, size]) => sum + Number(size), 0) / 1024
}

const memory: Figure = {
  name: 'memory',
  unit: 'MB',
  aim: { atMost: 600 },
  runs: 3,
  async prepare() {
    yardstick = await openYardstickVault()
  },
  async measure() {
    const { application } = yardstick
    await application.restart()
    await awaitYardstickPages(application)
    await wait(untilQuiet)
    return privateMemory()
  },
  finish: () => yardstick.remove(),
}

// Other systems don't tell how much of its memory a process has for itself.
export default process.platform === 'linux' ? [memory] : []
