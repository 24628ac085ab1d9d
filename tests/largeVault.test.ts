import { startOfDay, subDays } from 'date-fns'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { boxOf } from './harness/boxOf'
import { exposeServices } from './harness/exposeServices'
import { openFirstVault } from './harness/openFirstVault'
import { pressTogether } from './harness/pressTogether'
import { type Application, startApplication } from './harness/startApplication'

const yesterday = startOfDay(subDays(new Date(), 1)).getTime()
let application: Application
beforeAll(async () => {
  application = await startApplication({ files: { 'Flat.md': `- [ ] pay the rent  start:date:${yesterday}` } })
  await openFirstVault(application.page)
  await exposeServices(application.page)
})
afterAll(() => application.remove())

/** Runs in the page. The last one tells what was done yesterday. */
async function savePages(count: number, yesterday: number): Promise<void> {
  const { entities, workers } = window.services
  const { database } = workers
  const start = { date: new Date(yesterday), dateTime: null, timeZone: null }
  const done = ['swim', 'bake', 'call'].map(text =>
    entities.task.createFromProperties({ id: text, completed: true, text, start }),
  )
  const { id: vaultId } = (await database.Vaults.list(''))[0]!
  const text = 'Some words '.repeat(20)
  const entity = Array.from({ length: count }, (_, index) => ({
    id: `page ${String(index).padStart(5, '0')}`,
    title: `Page ${index % 100}`,
    content: `<p>${text}</p>${index === count - 1 ? `<ul>${done.join('')}</ul>` : ''}`,
    mdContent: text,
  }))
  await database.request('database create bulk', 'documents', vaultId, { entity, meta: { writeToDevice: false } })
}

/** Runs in the page: how many pages each list holds, and how many have a title. */
async function readPages(): Promise<{ lists: number[]; found: number }> {
  const { database } = window.services.workers
  const { id: vaultId } = (await database.Vaults.list(''))[0]!
  const lists: number[] = []
  await database.Documents.listWithPagination(vaultId, null, pages => {
    if (pages) lists.push(pages.filter(({ id }) => id.startsWith('page ')).length)
  })
  const query = { title: { eq: 'Page 7' } }
  const found = await database.request('database list by query', 'documents', vaultId, { query })
  return { lists, found: (found as object[]).length }
}

test('ten thousand pages are listed in tens of hundreds, queried, and there after a reload', async () => {
  await application.page.evaluate(savePages, 10_000, yesterday)
  const read = await application.page.evaluate(readPages)
  expect(read.lists.reduce((sum, count) => sum + count)).toBe(10_000)
  expect(Math.max(...read.lists)).toBe(1000)
  expect(read.found).toBe(100)

  await application.page.reload()
  await exposeServices(application.page)
  await application.page.waitForSelector('.tabs-content')
  expect(await application.page.evaluate(readPages)).toEqual(read)
}, 60_000)

test('while the pages still arrive, nobody is told that nothing is overdue', async () => {
  await application.restart()
  const { page } = application
  await page.locator('button[aria-label^=Overdue]').click()
  await page.waitForSelector('[aria-label=Overdue] ::-p-text(The pages are still being read)')
  await page.waitForSelector('[aria-label=Overdue] .review-row:focus ::-p-text(pay the rent)')
})

test('while the pages still arrive, the timeline stays on the day that is shown', async () => {
  const days = '[role=tree][aria-label=Days]'
  await application.page.keyboard.press('Escape')
  await application.page.locator('button[aria-label=Timeline]').click()
  await application.page.waitForSelector(`${days} ::-p-text(swim)`)

  await application.restart()
  const [list, today] = [await boxOf(application.page, days), await boxOf(application.page, `${days} [aria-current]`)]
  expect(today.y - list.y).toBeCloseTo(2)
})

test('a tab that is opened while the pages still arrive has its page at once, also after a quit right then', async () => {
  await application.restart()
  await exposeServices(application.page)
  await application.page.waitForSelector('.ProseMirror')
  await application.page.evaluate(async () => {
    const { tabs } = window.services
    await tabs.openTab(tabs.createNewTabObject('page 09999', 'document'))
  })
  await application.page.waitForSelector('.ProseMirror ::-p-text(Some words)')

  await application.restart()
  await exposeServices(application.page)
  const restored = await application.page.waitForFunction(
    () =>
      document.querySelector('.ProseMirror')?.textContent.includes('Some words') && {
        areAllThere: window.services.entities.vault.pagesLoaded,
      },
    { polling: 'mutation' },
  )
  expect(await restored.jsonValue()).toEqual({ areAllThere: false })
}, 120_000)

test('once a page is opened all keys are for its text, however late that comes', async () => {
  await application.restart()
  const { page } = application
  await exposeServices(page)
  await page.waitForSelector('.ProseMirror:focus')
  await page.evaluate(() => {
    const { tabs, workers } = window.services
    const request = workers.database.request.bind(workers.database)
    workers.database.request = async (...asked) => {
      await new Promise(resolve => setTimeout(resolve, 500))
      return request(...asked)
    }
    void tabs.openTab(tabs.createNewTabObject('page 05000', 'document'))
  })
  await pressTogether(page, 'Control', 'End')
  await page.keyboard.press('Enter')
  await page.keyboard.type('milk')
  await page.waitForFunction(() => document.querySelector('.ProseMirror p:last-child')?.textContent === 'milk')
})

test('the text that an import has yet to bring gets the keys, too', async () => {
  const { page } = application
  const bring = (text?: string) =>
    page.evaluate(async text => {
      const { serviceRegistry, workers } = window.services
      const { id: vaultId } = (await workers.database.Vaults.list(''))[0]!
      const listed = { id: 'trip', vaultId, title: 'Trip', content: text ?? '', awaitsText: text === undefined }
      const records: object = [{ ...listed, createdAt: '', updatedAt: '' }]
      serviceRegistry.emit('store', 'dispatch:document/indexedDBUpdate', records)
    }, text)
  await bring()
  await page.evaluate(() => {
    const { tabs } = window.services
    void tabs.openTab(tabs.createNewTabObject('trip', 'document'))
  })
  await page.waitForSelector('[role=status] ::-p-text(Importing)')
  await page.keyboard.press('End')
  await page.keyboard.press('Enter')
  await page.keyboard.type('milk')
  await bring('<p>Trip to Rome</p><p>Bread</p>')
  const isWhole = () => document.querySelector<HTMLElement>('.ProseMirror')?.innerText.split(/\n+/)[1] === 'milk'
  await page.waitForFunction(isWhole)
})
