import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { marked } from 'marked'
import { exposeServices } from '../../tests/harness/exposeServices'
import { type Application, startApplication } from '../../tests/harness/startApplication'
import type { Figure } from './Figure'
import { createYardstickVault, yardstickSize } from './yardstick/createYardstickVault'

let folder: string
let application: Application | undefined
/** How long the last import took, from the click on the folder. */
let timeToList = 0
let timeToConvert = 0
let floor = 0

/** Runs in the page. Answers when so many pages are in the window's lists, and when all of them have their texts. */
async function watchPages(size: number): Promise<{ listed: number; converted: number }> {
  const { entities } = window.services
  const pause = () => new Promise(resolve => setTimeout(resolve, 50))
  while (entities.page.list().length < size) await pause()
  const listed = Date.now()
  while (entities.page.list().some(page => !page.content)) await pause()
  return { listed, converted: Date.now() }
}

async function importVault(): Promise<void> {
  await application?.remove()
  application = await startApplication({ answers: { openDirectory: () => Promise.resolve(folder) } })
  await exposeServices(application.page)
  await application.page.locator('::-p-text(Get Started)').click()
  const button = await application.page.waitForSelector('::-p-text(Open Existing Vault)')
  const startedAt = Date.now()
  await button!.click()
  const { listed, converted } = await application.page.evaluate(watchPages, yardstickSize)
  timeToList = listed - startedAt
  timeToConvert = converted - startedAt
}

/** The same files read and parsed, on one thread. */
async function parseFiles(): Promise<void> {
  const startedAt = performance.now()
  for (const name of await readdir(folder, { recursive: true })) {
    if (name.endsWith('.md')) await marked.parse(await readFile(join(folder, name), 'utf8'))
  }
  floor = performance.now() - startedAt
}

async function reopen(): Promise<number> {
  await application!.quit()
  const startedAt = Date.now()
  await application!.start()
  await exposeServices(application!.page)
  const { listed } = await application!.page.evaluate(watchPages, yardstickSize)
  return listed - startedAt
}

const runs = 3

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
    async measure() {
      await importVault()
      return timeToList
    },
    async measureFloor() {
      await parseFiles()
      return floor
    },
  },
  {
    name: 'import-texts',
    unit: 'ms',
    aim: { timesFloor: 3 },
    runs: 1,
    measure: () => Promise.resolve(timeToConvert),
    measureFloor: () => Promise.resolve(floor),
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
