import { readdirSync, readFileSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { marked } from 'marked'
import { exposeServices } from '../../tests/harness/exposeServices'
import { startApplication } from '../../tests/harness/startApplication'
import { createYardstickVault, yardstickSize } from './yardstick/createYardstickVault'
import { figuresOfOneRun } from './yardstick/figuresOfOneRun'

let folder: string

/** Runs in the page. Answers when so many pages are in the window's lists, with their texts or without. */
async function awaitPages(count: number, withTexts: boolean): Promise<number> {
  const { entities } = window.services
  const isThere = () => {
    const pages = entities.page.list()
    return pages.length >= count && (!withTexts || pages.every(({ content, found }) => content || found))
  }
  while (!isThere()) await new Promise(resolve => setTimeout(resolve, 50))
  return Date.now()
}

/** From the click on the folder until every page is listed, and until every text is there. */
async function importVault() {
  const application = await startApplication({ answers: { openDirectory: () => Promise.resolve(folder) } })
  const { page } = application
  await exposeServices(page)
  await page.locator('::-p-text(Get Started)').click()
  const button = await page.waitForSelector('::-p-text(Open Existing Vault)')
  const startedAt = Date.now()
  await button!.click()
  const listedAt = await page.evaluate(awaitPages, yardstickSize, false)
  const convertedAt = await page.evaluate(awaitPages, yardstickSize, true)
  await application.remove()
  return { import: listedAt - startedAt, 'import-texts': convertedAt - startedAt, floor: parseFiles() }
}

/** The same files read and parsed, on one thread. */
function parseFiles(): number {
  const startedAt = performance.now()
  for (const name of readdirSync(folder, { recursive: true, encoding: 'utf8' })) {
    if (name.endsWith('.md')) void marked.parse(readFileSync(join(folder, name), 'utf8'))
  }
  return performance.now() - startedAt
}

export default figuresOfOneRun(
  [
    { name: 'import', unit: 'ms', aim: { timesFloor: 1 } },
    { name: 'import-texts', unit: 'ms', aim: { timesFloor: 2.2 } },
  ],
  {
    runs: 5,
    async prepare() {
      folder = await mkdtemp(join(tmpdir(), 'velnor-bench-vault-'))
      await createYardstickVault(folder)
    },
    measure: importVault,
    finish: () => rm(folder, { recursive: true, force: true }),
  },
)
