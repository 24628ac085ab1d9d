import { mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { addDays } from 'date-fns'
import type { KeyInput, Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { dailyDocTitleFromDate, toDayKey } from '@/shared/dates'
import { eventually } from './harness/eventually'
import { exposeServices } from './harness/exposeServices'
import { openFirstVault } from './harness/openFirstVault'
import { pressTogether } from './harness/pressTogether'
import { type Application, startApplication } from './harness/startApplication'

const folders = ['One', 'Two', 'Three', 'Four', 'Five', 'Six', 'Seven']
const nextWeek = addDays(new Date(), 7)
let application: Application
let page: Page

beforeAll(async () => {
  const filler = 'Nothing happens in this line.\n\n'.repeat(80)
  application = await startApplication({
    files: {
      'Garden/Weekly planning.md': `Sow the beans #outdoors\n\n${filler}A **hedgehog** sleeps here.\n\n${filler}`,
      '旅行.md': '明日は東京都庁へ行きます。',
      [`My Day/${toDayKey(nextWeek)}.md`]: `${filler}A badger digs`,
      'Burrow.md': `${filler}An otter\n\n${filler}`,
      'Pond.md': `${filler}- [ ] Feed the trout\n\n${filler}`,
      'Links.md': '',
      ...Object.fromEntries(folders.map(folder => [`${folder}/Canvas.md`, ''])),
      'Draft.md': '---\ntags: [rough]\n---\nFirst thoughts',
    },
  })
  page = application.page
  await openFirstVault(page)
  await exposeServices(page)
})
afterAll(() => application.remove())

const press = (...keys: KeyInput[]) => pressTogether(page, ...keys)

const textsOf = (selector: string) =>
  page.$$eval(selector, elements => elements.map(element => (element as HTMLElement).innerText.trim()))
const titles = () => textsOf('.search-result .title')
const expectShown = (title: string) =>
  eventually(async () => expect(await textsOf('.tab-info .title')).toEqual([title]))

async function search(where: 'bar' | 'texts', text: string): Promise<void> {
  if (await page.$('[role=search]')) await press('Escape')
  await page.waitForSelector('[role=search]', { hidden: true })
  await (where === 'bar' ? press('Control', 'k') : press('Control', 'Shift', 'F'))
  await page.waitForSelector('[role=search] input:focus')
  await page.keyboard.type(text)
}

function expectFound(where: 'bar' | 'texts', text: string, expected: string[]): Promise<void> {
  return eventually(async () => {
    await search(where, text)
    await page.evaluate(() => new Promise(resolve => requestAnimationFrame(() => requestAnimationFrame(resolve))))
    const found = await titles()
    expect(found).toEqual(where === 'bar' ? [...expected, text, 'Open full search'] : expected)
  })
}

test('the bar finds a page by its title and its labels, in the text and in the header, and remembers it', async () => {
  await expectFound('bar', '#outd', ['Weekly planning'])
  await expectFound('bar', '#rou', ['Draft'])
  await expectFound('bar', 'plann', ['Weekly planning'])
  expect([await textsOf('.search-result mark'), await textsOf('.search-result .path')]).toEqual([['plann'], ['Garden']])
  await press('Enter')
  await expectShown('Weekly planning')
  await search('bar', '')
  await eventually(async () => expect(await titles()).toEqual(['Weekly planning', 'Open full search']))
})

test("the browser's menu of selected words searches for them, also above a dialog", async () => {
  await page.evaluate(() => window.services.utils.navigation.openSettings())
  await page.waitForSelector('[role=dialog][aria-label=Settings]')
  const browser = await page.browser().target().createCDPSession()
  // What the menu does. Nobody can press it here.
  await browser.send('Target.createTarget', { url: 'http://localhost:1/?words=hedgehog+sleeps' })
  await eventually(async () => expect(await titles()).toEqual(['Weekly planning']))
  await press('Escape')
  await page.waitForSelector('[role=search]', { hidden: true })
  await press('Escape')
  await page.waitForSelector('[role=dialog]', { hidden: true })
})

test('the bar opens from the search in a page, and Escape leads back there', async () => {
  await press('Control', 'f')
  await page.waitForSelector('[placeholder="Find in document"]:focus')
  await page.keyboard.type('beans')
  await press('Control', 'k')
  await page.waitForSelector('[placeholder^="Where"]:focus')
  await page.keyboard.type('draft')
  await eventually(async () => expect((await titles())[0]).toBe('Draft'))
  await press('Escape')
  await page.waitForSelector('[placeholder="Find in document"]:focus')
  expect(await page.$$eval('[role=search] input', inputs => inputs.map(({ value }) => value))).toEqual(['beans'])
  await press('Escape')
})

test('a day is reached by its name, and a page is made of what is not found', async () => {
  await search('bar', 'tomorrow')
  await press('Enter')
  await expectShown(`My Day - ${dailyDocTitleFromDate(addDays(new Date(), 1))}`)
  await search('bar', 'Packing list')
  await press('Alt', 'Enter')
  await expectShown('Packing list')
  expect(await page.$$('.ProseMirror')).toHaveLength(2)
})

test('the full search takes the text of the bar, and a hit opens at its match', async () => {
  await expectFound('texts', '都庁', ['旅行'])
  await search('texts', 'badger')
  await page.locator('.excerpt ::-p-text(badger)').click()
  await expectShown(`My Day - ${dailyDocTitleFromDate(nextWeek)}`)
  await page.keyboard.type('s')
  await page.waitForSelector('.ProseMirror ::-p-text(A badgers digs)')

  await search('bar', 'hedge')
  await page.locator('::-p-text(Open full search)').click()
  await eventually(async () => expect((await textsOf('.excerpt'))[0]).toContain('A hedgehog sleeps'))
  await press('Enter')
  await expectShown('Weekly planning')
  await eventually(async () => expect(await textsOf('.ProseMirror .search-result-selected')).toEqual(['hedgehog']))
})

test('a page is found as it is now, whoever changed it', async () => {
  // The caret stands behind the word that was found.
  await press('Control', 'Backspace')
  await page.keyboard.type('tortoise')
  await expectFound('texts', 'tortoise', ['Weekly planning'])
  await expectFound('texts', 'hedgehog', [])

  const file = (name: string) => join(application.folder, name)
  await writeFile(file('Draft.md'), 'Second thoughts')
  await expectFound('texts', 'second', ['Draft'])
  await mkdir(file('Done'))
  await rename(file('Draft.md'), file('Done/Essay.md'))
  await expectFound('texts', 'thoughts', ['Essay'])
  await rm(file('Done/Essay.md'))
  await expectFound('texts', 'thoughts', [])
})

test.each<[way: string, title: string, words: string, go: () => Promise<unknown>]>([
  ['a hit', 'Burrow', 'An otter', () => search('texts', 'otter').then(() => page.locator('.excerpt').click())],
  [
    'a task',
    'Pond',
    'Feed the trout',
    () =>
      page.evaluate(() => {
        const { task } = window.services.entities
        return task.showInContext(task.list().find(({ text }) => text === 'Feed the trout')!)
      }),
  ],
])('whoever was led to a page by %s goes on there when they come back', async (_way, title, words, go) => {
  await go()
  await expectShown(title)
  for (const next of ['Draft', title]) {
    await search('bar', next)
    await eventually(async () => expect((await titles())[0]).toBe(next))
    await press('Enter')
    await expectShown(next)
  }
  await page.keyboard.type('s')
  await page.waitForSelector(`.ProseMirror ::-p-text(${words}s)`)
})

test('the full search finds archived pages and says that they are, and the bar leaves them out', async () => {
  await page.evaluate(() => {
    const { entities } = window.services
    const travel = entities.page.list().find(({ title }) => title === '旅行')!
    return entities.page.update({ id: travel.id, archived: true })
  })
  await expectFound('bar', '旅行', [])
  await expectFound('texts', '都庁', ['旅行'])
  expect(await textsOf('.search-result .archived')).toEqual(['Archived'])
})

test('each of several pages with one title can be linked, by its row or with its folder', async () => {
  await search('bar', 'links')
  await press('Enter')
  await expectShown('Links')
  await page.click('.tab-group.active .ProseMirror')
  await page.keyboard.type('[[Canvas')
  await eventually(async () => {
    expect((await textsOf('.suggestion-list .detail')).toSorted()).toEqual(folders.toSorted())
  })
  await press('Escape')
  await page.keyboard.type(' and [[Six/Canvas')
  await press('Enter')
  await eventually(async () => {
    expect(await readFile(join(application.folder, 'Links.md'), 'utf8')).toContain('[[Six/Canvas|Canvas]]')
  })
})

test('selected words are found in their page, together with the name that a link shows', async () => {
  await press('Shift', 'Home')
  await press('Control', 'f')
  await eventually(async () => expect(await textsOf('.search-bar .count')).toEqual(['1 / 1']))
  expect(await textsOf('.ProseMirror .search-result-selected')).toEqual(['[[Canvas and', 'Canvas'])
  await press('Escape')
})

test('a page is found by the title that it got a moment ago', async () => {
  await page.evaluate(() => {
    const { page } = window.services.entities
    void page.update({ id: page.list().find(({ title }) => title === 'Links')!.id, title: 'Quartz' })
  })
  await search('bar', 'Quartz')
  await eventually(async () => expect(await titles()).toEqual(['Quartz', 'Quartz', 'Open full search']))
})

test('what is typed in the search stays there when the page behind it is gone', async () => {
  await search('bar', 'Links')
  await press('Enter')
  await expectShown('Links')
  await search('bar', 'words to keep')
  await page.evaluate(async () => {
    const { tabs } = window.services
    await tabs.closeTabsByEntityId(tabs.activeTab()!.entityId)
  })
  await page.waitForFunction(() => !document.title.startsWith('Links'))
  expect(await page.$eval('[role=search] input', input => input.value)).toBe('words to keep')
  await press('Escape')
})

test('commands and settings do what they say', async () => {
  await search('bar', '>new')
  await press('Enter')
  await expectShown('Untitled')
  await search('bar', '>every')
  await press('Enter')
  await page.waitForSelector('.search-modal input:focus')
  expect(await page.$eval('.search-modal input', input => input.value)).toBe('')
  await search('bar', 'keybinds')
  await press('Enter')
  await page.waitForSelector('[role=dialog] ::-p-text(Quick search)')
})

test.each([
  {
    how: 'the bar',
    title: 'Quartz',
    async reach(title: string) {
      await search('bar', title)
      await press('Enter')
      await expectShown(title)
    },
  },
  {
    how: 'a link',
    title: 'Weekly planning',
    async reach(title: string) {
      await page.waitForSelector('.ProseMirror:focus')
      await page.keyboard.type(`[[${title}]] `)
      await page.waitForSelector(`.ProseMirror .inline-document-link ::-p-text(${title})`)
    },
  },
])('right after a start, $how finds a page by its name and makes no second one', async ({ title, reach }) => {
  await application.restart()
  page = application.page
  await page.waitForSelector('.tab-info .title')
  await reach(title)
  await exposeServices(page)
  const titles = await page.evaluate(() => window.services.entities.page.list().map(({ title }) => title))
  expect(titles.filter(each => each === title)).toHaveLength(1)
})
