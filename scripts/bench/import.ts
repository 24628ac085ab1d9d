import { readdirSync, readFileSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { marked } from 'marked'
import { exposeServices } from '../../tests/harness/exposeServices'
import { type Application, startApplication } from '../../tests/harness/startApplication'
import type { Figure } from './Figure'
import { createYardstickVault, yardstickSize } from './yardstick/createYardstickVault'

let folder: string
let application: Application | undefined
/** Of each import: how long it took until all texts were there, and the floor that was measured beside it. */
const timesToConvert: number[] = []
const floors: number[] = []

/** Runs in the page. Answers when so many pages are in the window's lists, with their texts or without. */
async function awaitPages(count: number, withTexts: boolean): Promise<number> {
  const { entities } = window.services
  const isThere = () => {
    const pages = entities.page.list()
    return pages.length >= count && (!withTexts || pages.every(page => page.content))
  }
  while (!isThere()) await new Promise(resolve => setTimeout(resolve, 50))
  return Date.now()
}

/** Answers how long it took from the click on the folder until every page was listed. */
async function importVault(): Promise<number> {
  await application?.remove()
  application = await startApplication({ answers: { openDirectory: () => Promise.resolve(folder) } })
  await exposeServices(application.page)
  await application.page.locator('::-p-text(Get Started)').click()
  const button = await application.page.waitForSelector('::-p-text(Open Existing Vault)')
  const startedAt = Date.now()
  await button!.click()
  const timeToList = (await application.page.evaluate(awaitPages, yardstickSize, false)) - startedAt
  timesToConvert.push((await application.page.evaluate(awaitPages, yardstickSize, true)) - startedAt)
  return timeToList
}

/** The same files read and parsed, on one thread. */
function parseFiles(): number {
  const startedAt = performance.now()
  for (const name of readdirSync(folder, { recursive: true, encoding: 'utf8' })) {
    if (name.endsWith('.md')) void marked.parse(readFileSync(join(folder, name), 'utf8'))
  }
  return performance.now() - startedAt
}

async function reopen(): Promise<number> {
  await application!.quit()
  const startedAt = Date.now()
  await application!.start()
  await exposeServices(application!.page)
  // The first pages fill the screen; the others follow while the list can be used.
  return (await application!.page.evaluate(awaitPages, 1, false)) - startedAt
}

const runs = 5

const figures: Figure[] = [
  {
    name: 'import',
    unit: 'ms',
    aim: { timesFloor: 1.5 },
    runs,
    async prepare() {
      folder = await mkdtemp(join(tmpdir(), 'velnor-bench-vault-'))
      await createYardstickVault(folder)
    },
    measure: importVault,
    measureFloor() {
      const floor = parseFiles()
      floors.push(floor)
      return Promise.resolve(floor)
    },
  },
  {
    name: 'import-texts',
    unit: 'ms',
    aim: { timesFloor: 3 },
    runs,
    measure: () => Promise.resolve(timesToConvert.pop()!),
    measureFloor: () => Promise.resolve(floors.pop()!),
  },
  {
    name: 'reopen',
    unit: 'ms',
    aim: { atMost: 1500 },
    runs: 5,
    measure: reopen,
    async finish() {
      await application?.remove()
      await rm(folder, { recursive: true, force: true })
    },
  },
]
export default figures
