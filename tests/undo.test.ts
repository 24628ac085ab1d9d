import { appendFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Editor } from '@tiptap/core'
import type { KeyInput, Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { eventually } from './harness/eventually'
import { exposeServices } from './harness/exposeServices'
import { openFirstVault } from './harness/openFirstVault'
import { openPage } from './harness/openPage'
import { type Application, startApplication } from './harness/startApplication'

let application: Application
let page: Page

beforeAll(async () => {
  application = await startApplication({
    files: { 'Plan.md': '', 'Other.md': 'other', 'Third.md': '', 'Fourth.md': '' },
  })
  page = application.page
  await openFirstVault(page)
  await exposeServices(page)
})
afterAll(() => application.remove())

async function press(...strokes: string[]): Promise<void> {
  for (const stroke of strokes) {
    const keys = stroke.split('+') as KeyInput[]
    for (const key of keys) await page.keyboard.down(key)
    for (const key of keys.toReversed()) await page.keyboard.up(key)
  }
}

const holds = (text: string) =>
  eventually(async () => expect(await page.$eval('.ProseMirror', ({ textContent }) => textContent)).toBe(text))

const versionsOf = (title: string) =>
  page.evaluate(async title => {
    const { page, version } = window.services.entities
    const kept = await version.getVersions(page.list().find(page => page.title === title)!.id)
    return kept.map(({ content }) => content.content)
  }, title)

test('a page that is replaced by one letter and left comes back with undo, beside what others wrote', async () => {
  await openPage(page, 'Plan')
  await page.locator('.ProseMirror').click()
  for (const word of ['one', 'two', 'three', 'four', 'five', 'six']) await page.keyboard.type(`Line ${word}\n`)
  await press('Control+a')
  await page.keyboard.type('x')
  await holds('x')

  await openPage(page, 'Other')
  await holds('other')
  await appendFile(join(application.folder, 'Plan.md'), '\n\nfrom elsewhere\n')
  await page.waitForFunction(() =>
    window.services.entities.page.list().some(({ content }) => content?.includes('from elsewhere')),
  )
  for (const title of ['Third', 'Fourth']) await openPage(page, title)
  await openPage(page, 'Plan')
  await holds('xfrom elsewhere')
  await page.locator('.ProseMirror').click()
  await press('Control+z')
  await holds('Line oneLine twoLine threeLine fourLine fiveLine sixfrom elsewhere')
  await press('Control+y')
  await holds('xfrom elsewhere')

  expect((await versionsOf('Plan')).join()).toContain('Line six')
})

test('a short thought that is replaced or undone for good is a version, and corrected words are none', async () => {
  await page.evaluate(() => window.services.entities.page.create({ title: 'Thoughts', content: '' }))
  await openPage(page, 'Thoughts')
  await page.locator('.ProseMirror').click()
  const kept = async () => {
    const texts = (await versionsOf('Thoughts')).map(content => content.replace(/<[^>]*>/g, ''))
    return texts.filter(text => text).toSorted()
  }
  await page.keyboard.type('call Bpb')
  await press('Backspace', 'Backspace', 'Control+Backspace')
  await page.keyboard.type('Bo soon')
  await press('Control+Shift+ArrowLeft', 'Control+Shift+ArrowLeft')
  await page.keyboard.type('Bo now')
  await holds('call Bo now')
  expect(await kept()).toEqual([])

  await press('Control+a')
  await page.keyboard.type('x')
  await eventually(async () => expect(await kept()).toEqual(['call Bo now']))
  await new Promise(resolve => setTimeout(resolve, 600))
  await page.keyboard.type(' buy ink')
  await press('Control+z')
  await holds('x')
  await page.keyboard.type('y')
  await eventually(async () => expect(await kept()).toEqual(['call Bo now', 'x buy ink']))
})

test('formulas, pictures, tables and dates are kept when they are replaced, even if their words are kept already', async () => {
  const formula = (source: string) => `<inline-katex-component expression="${source}"></inline-katex-component>`
  const task = (date: string) =>
    `<ul><li><div data-type="taskItemContent" id="t" completed="false"${date}>call Bo</div></li></ul>`
  const changes = {
    embeds: ['', `<p>${formula('x^2')} ${formula('y')}</p><img src="https://example.invalid/harbour.png">`],
    table: [
      '<p>left</p><p>right</p>',
      '<table><tbody><tr><td><p>left</p></td><td><p>right</p></td></tr></tbody></table>',
    ],
    date: [task(''), task(' start="date:1735689600000"')],
  }
  for (const [title, contents] of Object.entries(changes)) {
    const id = await page.evaluate(async title => {
      const { id } = await window.services.entities.page.create({ title, content: '' })
      return id
    }, title)
    await openPage(page, title)
    for (const content of contents) {
      const html = `<p>a line</p>${content}`
      await page.evaluate((id, content) => window.services.entities.page.update({ id, content }), id, html)
      await page.locator('.ProseMirror ::-p-text(a line)').click()
      await press('Control+a')
      await page.keyboard.type('x')
      await page.waitForFunction(id => window.services.entities.page.byId(id)?.content === '<p>x</p>', {}, id)
    }
    await eventually(async () => expect((await versionsOf(title)).join()).toContain(contents[1]))
  }
})

test.each([
  { removed: 'row', command: 'deleteRow' },
  { removed: 'column', command: 'deleteColumn' },
  { removed: 'diagram', command: 'deleteSelection' },
] as const)('a $removed that is deleted alone is kept', async ({ removed, command }) => {
  const title = `Without ${removed}`
  await page.evaluate(title => window.services.entities.page.create({ title, content: '<p>a line</p>' }), title)
  await openPage(page, title)
  await page.evaluate(command => {
    const { editor } = document.querySelector('.tab-group.active .ProseMirror') as unknown as { editor: Editor }
    const cells = (...texts: string[]) => `<tr>${texts.map(text => `<td><p>${text}</p></td>`).join('')}</tr>`
    const table = `<table><tbody>${cells('Harbour', 'two')}${cells('three', 'four')}</tbody></table>`
    const diagram = '<mermaid-component expression="Harbour --&gt; b"></mermaid-component>'
    editor.commands.setContent(`${command === 'deleteSelection' ? diagram : table}<p>a line</p>`)
    if (command === 'deleteSelection') editor.commands.setNodeSelection(0)
    else editor.commands.setTextSelection(5)
    editor.commands[command]()
  }, command)
  await eventually(async () => expect((await versionsOf(title)).join()).toContain('Harbour'))
})

test('a day that was left comes back with undo', async () => {
  await page.locator('nav ::-p-text(My Day)').click()
  await page.locator('.ProseMirror').click()
  await page.keyboard.type('today')
  await page.locator('[name=myDayNextTrigger]').click()
  await holds('')
  await page.locator('[name=myDayPrevTrigger]').click()
  await holds('today')
  await page.locator('.ProseMirror').click()
  await press('Control+z')
  await holds('')
})

test('what was typed last stays when its tab is closed, also where another group shows the page', async () => {
  await openPage(page, 'Plan')
  await page.evaluate(() => {
    const { tabs } = window.services
    return tabs.splitRight(tabs.createNewTabObject(tabs.activeTab()!.entityId, 'document'))
  })
  await page.locator('.tab-group.active .ProseMirror').click()
  await press('Control+a')
  await page.keyboard.type('the very last words')
  await page.evaluate(() => {
    const { tabs } = window.services
    const group = document.querySelector<HTMLElement>('.tab-group.active [data-group-id]')!
    return tabs.closeTab(tabs.activeTab()!, group.dataset['groupId']!)
  })
  await eventually(async () => {
    const shown = await page.$$eval('.ProseMirror', all => all.map(({ textContent }) => textContent))
    expect(shown).toContain('the very last words')
  })
})

test('what was undone in one group is a version when both have left the page, whoever wrote in the other', async () => {
  const closeAll = () => page.evaluate(() => window.services.tabs.closeTabsByFilter(() => true))
  await closeAll()
  await page.evaluate(() => window.services.entities.page.create({ title: 'Notes', content: '<p>a longer text</p>' }))
  await openPage(page, 'Notes')
  await page.evaluate(() => {
    const { tabs } = window.services
    return tabs.splitRight(tabs.createNewTabObject(tabs.activeTab()!.entityId, 'document'))
  })
  const shown = () => page.$$eval('.ProseMirror', all => all.map(({ textContent }) => textContent))
  const write = async (group: string, text: string) => {
    await page.locator(`${group} .ProseMirror`).click()
    await press('Control+End')
    await page.keyboard.type(text)
  }
  await write('.tab-group.active', ' first')
  await eventually(async () => expect(await shown()).toEqual(Array(2).fill('a longer text first')))
  await new Promise(resolve => setTimeout(resolve, 600))
  await page.keyboard.type(' my note')
  await eventually(async () => expect(await shown()).toEqual(Array(2).fill('a longer text first my note')))
  await press('Control+z')
  await eventually(async () => expect(await shown()).toEqual(Array(2).fill('a longer text first')))
  await write('.tab-group:not(.active)', ' last')
  await eventually(async () => expect(await shown()).toEqual(Array(2).fill('a longer text first last')))

  await closeAll()
  await eventually(async () => expect((await versionsOf('Notes')).join()).toContain('my note'))
})

test('undo in the search bar changes nothing in the page behind it', async () => {
  const undo = () => page.keyboard.press('z', { commands: ['undo'] })
  await openPage(page, 'Other')
  await page.locator('.ProseMirror').click()
  await press('Control+End')
  await page.keyboard.type(' and more')
  await press('Control+k')
  await page.waitForFunction(() => document.activeElement?.localName === 'input')
  await page.keyboard.type('x')
  await page.waitForSelector('[role=search] .search-result ::-p-text(x)')
  await undo()
  await undo()
  expect(await page.evaluate(() => (document.activeElement as HTMLInputElement).value)).toBe('')
  await holds('other and more')
})
