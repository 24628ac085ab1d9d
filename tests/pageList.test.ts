import { existsSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { KeyInput, Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { boxOf } from './harness/boxOf'
import { eventually } from './harness/eventually'
import { exposeServices } from './harness/exposeServices'
import { openFirstVault } from './harness/openFirstVault'
import { pressTogether } from './harness/pressTogether'
import { type Application, startApplication } from './harness/startApplication'

let application: Application
let page: Page

beforeAll(async () => {
  application = await startApplication({
    files: { 'Rome.md': '- [ ] book a room #trip', 'Oslo.md': 'by train #trip', 'Taxes.md': 'soon' },
  })
  page = application.page
  await openFirstVault(page)
})
afterAll(() => application.remove())

const click = (selector: string) => page.locator(selector).click()
const textsOf = (selector: string) => page.$$eval(selector, found => found.map(({ textContent }) => textContent.trim()))
const titles = () => textsOf('.page-row .title')
const expectTitles = (...expected: string[]) => eventually(async () => expect(await titles()).toEqual(expected))
const openView = (name: string) => click(`nav ::-p-text(${name})`)
const tilesNamed = async (name: string) => (await page.$$(`nav ::-p-text(${name})`)).length
const controls = '[role="dialog"][aria-label="Filters and display"]'

async function press(...keys: KeyInput[]): Promise<void> {
  for (const key of keys) await page.keyboard.press(key)
}

async function moveTo(selector: string, below = 0): Promise<void> {
  const { x, y, height } = await boxOf(page, selector)
  await page.mouse.move(x + 60, y + height / 2 + below, { steps: 8 })
}

test('pages are added one after the other, and dragged into another order and status', async () => {
  await openView('Active')
  await click('.page-adder button')
  for (const title of ['First', 'Second', 'Third']) {
    await page.keyboard.type(`${title}\n`)
    await page.waitForSelector(`.page-row[title="${title}"]`)
  }
  await press('Escape')
  await expectTitles('First', 'Second', 'Third')

  await moveTo('.page-row[title="Third"]')
  await page.mouse.down()
  await moveTo('.page-row[title="First"]', -10)
  await page.mouse.up()
  await expectTitles('Third', 'First', 'Second')

  await moveTo('.page-row[title="First"]')
  await page.mouse.down()
  await moveTo('[role="row"][id$="-done-adder"]')
  await page.mouse.up()
  await expectTitles('Third', 'Second', 'First')
  await eventually(async () => expect(await readFile(join(application.folder, 'First.md'), 'utf8')).toContain('done'))
})

test('the keys select a page, and do nothing to it through the open controls', async () => {
  await press('ArrowDown', 'ArrowDown')
  await eventually(async () => expect(await textsOf('[aria-selected="true"] .page-row .title')).toEqual(['Third']))
  await click('.controls-button')
  await page.waitForSelector(controls)
  await press('Backspace', 'e', 'Escape')
  await page.waitForSelector(controls, { hidden: true })

  await press('ArrowDown', 'Backspace')
  await expectTitles('Third', 'First')
  await eventually(() => expect(existsSync(join(application.folder, 'Second.md'))).toBe(false))

  await press('ArrowDown', 'Tab')
  await eventually(async () => expect(await page.$('[aria-selected="true"]')).toBeNull())
})

test('after a page has gone to another section, the keys go on with the one that came after it', async () => {
  const selected = () => textsOf('[aria-selected="true"] .page-row .title')
  await click('.page-adder button')
  await page.keyboard.type('Fourth\nFifth\n')
  await page.waitForSelector('.page-row[title="Fifth"]')
  await press('Escape')
  for (const [title, status, next] of [
    ['Fourth', 'Done', 'Fifth'],
    ['First', 'Todo', 'Fourth'],
  ] as const) {
    while ((await selected())[0] !== title) await press('ArrowDown')
    await press('s')
    await page.waitForSelector('[role="option"]')
    await page.keyboard.type(status)
    await press('Enter')
    await eventually(async () => expect(await selected()).toEqual([]))
    await press('ArrowDown')
    expect(await selected()).toEqual([next])
  }
})

test('a filter narrows the list until it is taken away', async () => {
  await openView('All Pages')
  await page.waitForSelector('.page-row[title="Taxes"]')
  await click('.controls-button')
  await click(`${controls} ::-p-text(Select labels)`)
  await click('[role="option"] ::-p-text(trip)')
  await eventually(async () => expect((await titles()).sort()).toEqual(['Oslo', 'Rome']))
  await press('Escape', 'Escape')
  await click('[aria-label="Remove filter Labels"]')
  await page.waitForSelector('.page-row[title="Taxes"]')
})

test('after a page, the keys go on in the list where it was opened', async () => {
  const selected = () => textsOf('[aria-selected="true"] .page-row .title')
  await press('ArrowDown', 'ArrowDown', 'ArrowDown')
  await eventually(async () => expect(await selected()).toHaveLength(1))
  const [title] = await selected()
  await press('Enter')
  await page.waitForSelector('.ProseMirror-focused')
  await pressTogether(page, 'Control', '[')
  await page.waitForSelector('.page-row')
  await press('ArrowDown')
  await eventually(async () => expect(await selected()).toEqual([title]))
})

test.each(['its', 'the same'])('a page gets %s day from the calendar behind two submenus', async () => {
  await page.locator('.page-row[title="Taxes"]').click({ button: 'right' })
  await page.locator('[role="menuitem"] ::-p-text(Schedule)').hover()
  await page.locator('[role="menuitem"] ::-p-text(Select a Date)').hover()
  await click('.day-calendar .today')
  await page.waitForSelector('.page-row[title="Taxes"] .row-chip')
  await page.waitForSelector('[role="menu"]', { hidden: true })
})

test('on its way to an open list, the pointer opens no other', async () => {
  await page.locator('.page-row[title="Taxes"]').click({ button: 'right' })
  const schedule = await boxOf(page, '[role="menuitem"] ::-p-text(Schedule)')
  await page.mouse.move(schedule.x, schedule.y + 5)
  const nextWeek = await boxOf(page, '[role="menuitem"] ::-p-text(Next Week)')
  await page.mouse.move(nextWeek.x + 10, nextWeek.y + 5, { steps: 60 })
  expect(await page.$('[aria-label="Move to"]')).toBeNull()

  // A press opens it at once. The menu closes although the page is there already.
  await page.click('[role="menuitem"] ::-p-text(Move to)')
  await page.waitForSelector('[aria-label="Move to"]:focus')
  await page.keyboard.type('All Pages')
  await press('Enter')
  await page.waitForSelector('[role="menu"]', { hidden: true })
})

test('the arrows lead into a submenu and out again', async () => {
  await page.locator('.page-row[title="Rome"]').click({ button: 'right' })
  await page.waitForSelector('[role="menu"]:focus [role="menuitem"]')
  await press('ArrowDown', 'ArrowDown', 'ArrowRight')
  await page.waitForSelector('[aria-label="Date of the page"]:focus')
  await press('ArrowDown', 'ArrowLeft')
  await page.waitForSelector('[role="menuitem"]:focus ::-p-text(Schedule)')
  await press('Escape')
  await page.waitForSelector('[role="menu"]', { hidden: true })
})

test('a new view is kept when it is saved, and only then', async () => {
  async function newView(): Promise<void> {
    await click('.sidebar-footer [aria-haspopup="menu"]')
    await click('[role="menuitem"] ::-p-text(View)')
    await page.waitForSelector('[aria-label="View Name"]:focus')
  }

  await newView()
  await eventually(async () => expect(await tilesNamed('Untitled View')).toBe(1))
  await press('Escape')
  await eventually(async () => expect(await tilesNamed('Untitled View')).toBe(0))

  await newView()
  await page.keyboard.type('With tasks')
  await openView('Archive')
  await openView('Untitled View')
  await click('::-p-text(Add Filters)')
  await click(`${controls} ::-p-text(Has Tasks)`)
  await press('Escape')
  await click('.view-edit-header ::-p-text(Save)')
  await page.waitForSelector('.view-edit-header', { hidden: true })
  expect(await textsOf('.page-list h1')).toEqual(['With tasks'])
  expect(await tilesNamed('With tasks')).toBe(1)
  await page.waitForSelector('.page-row[title="Rome"]')
  expect(await titles()).not.toContain('Oslo')
})

test('a view that was deleted by mistake comes back', async () => {
  await page.locator('nav ::-p-text(With tasks)').click({ button: 'right' })
  await click('[role="menuitem"] ::-p-text(Delete View)')
  await eventually(async () => expect(await tilesNamed('With tasks')).toBe(0))
  await click('::-p-text(Undo)')
  await openView('With tasks')
  await page.waitForSelector('.page-row[title="Rome"]')
})

test('the date of a task is reached by keys, keeps its time on another day, and repeats by pointer', async () => {
  const written = () => readFile(join(application.folder, 'Rome.md'), 'utf8')
  async function openDates(): Promise<void> {
    await page.waitForSelector('.ProseMirror:focus')
    await page.keyboard.down('Control')
    await press('d')
    await page.keyboard.up('Control')
  }

  await click('.page-row[title="Rome"]')
  await page.locator('.task-text').click({ offset: { x: 10, y: 10 } })
  await openDates()
  await click('[role="menuitem"] ::-p-text(Today)')
  await openDates()
  await moveTo('[role="menuitem"][aria-haspopup] ::-p-text(All Day)')
  await click('[role="option"]:nth-child(38)')
  await click('[role="menuitem"] ::-p-text(Tomorrow)')
  await eventually(async () => expect((await textsOf('.task-date'))[0]).toMatch(/tomorrow.*\d/i))

  await openDates()
  await moveTo('[role="menuitem"] ::-p-text(Repeat)')
  await moveTo('[aria-label="Repeat"] [role="menuitemradio"]')
  await page.mouse.down()
  await page.mouse.up()
  await eventually(async () => expect(await written()).toContain('FREQ=DAILY'))
})

test('a built-in view that is shown differently becomes one view of its own, with the same pages', async () => {
  await openView('All Pages')
  await click('.controls-button')
  await click(`${controls} ::-p-text(Has Tasks)`)
  await page.locator(`${controls} ::-p-text(Show Tasks)`).click({ count: 2 })
  // The controls open anew in its own tab, and Escape is meant for those.
  await page.waitForSelector('.page-list h1::-p-text(All Pages 2)')
  await press('Escape')
  await page.waitForSelector('[aria-label="Remove filter Tasks"]')
  await expectTitles('Rome')
  expect(await tilesNamed('All Pages 3')).toBe(0)
})

test('a view that is deleted on another device leaves no tab behind', async () => {
  await exposeServices(page)
  await openView('With tasks')
  await eventually(async () => expect(await textsOf('.page-list h1')).toEqual(['With tasks']))
  await page.evaluate(() => {
    const { entities, serviceRegistry } = window.services
    const deleted: object = entities.view.list().flatMap(({ id, name }) => (name === 'With tasks' ? id : []))
    serviceRegistry.emit('store', 'dispatch:view/indexedDBDelete', deleted)
  })
  await eventually(async () => expect(await tilesNamed('With tasks')).toBe(0))
  expect(await textsOf('.page-list h1')).not.toContain('Untitled View')
})

test('an archived day is found in the archive by its label, also after a restart, and can be restored', async () => {
  await page.evaluate(async () => {
    const { entities, utils } = window.services
    const content = '<p>An old day #trip</p>'
    const day = await entities.page.create({ title: 'Tuesday, Mar 5, 2024', dailyDoc: '2024-03-05', content })
    const other = await entities.page.create({ title: 'Other', content: '<p>words</p>' })
    for (const archived of [day, other]) await utils.page.archivePage(archived)
  })
  await application.restart()
  page = application.page
  await openView('Archive')
  await page.waitForSelector('.page-row[title="Other"]')
  await click('.controls-button')
  await click(`${controls} ::-p-text(Select labels)`)
  await click('[role="option"] ::-p-text(trip)')
  await expectTitles('Tuesday, Mar 5, 2024')
  await press('Escape', 'Escape')
  await page.locator('.page-row').click({ button: 'right' })
  await click('[role="menuitem"] ::-p-text(Restore)')
  await expectTitles()
})

test('a list that shows tasks keeps its rows in their places while it is open, whatever is ticked', async () => {
  const fileOf = (name: string) => join(application.folder, `${name}.md`)
  for (const name of ['Acme', 'Bolt', 'Core']) await writeFile(fileOf(name), `- [ ] call ${name}\n- [ ] write`)
  await openView('All Pages')
  await click('.controls-button')
  await click(`${controls} ::-p-text(Show Tasks)`)
  await click(`${controls} ::-p-text(Hide Completed Tasks)`)
  await press('Escape')
  const calls = '.page-list-task [aria-label^="call "]'
  const called = () => page.$$eval(calls, boxes => boxes.map(({ ariaLabel }) => ariaLabel!.slice('call '.length)))
  await eventually(async () => expect(await called()).toHaveLength(3))
  const [top, middle, low] = (await called()) as [string, string, string]
  const places = await Promise.all([top, middle, low].map(name => boxOf(page, `[aria-label="call ${name}"]`)))

  for (const [name, { x, y, width, height }] of [[low, places[2]!] as const, [middle, places[1]!] as const]) {
    await page.mouse.click(x + width / 2, y + height / 2)
    await eventually(async () => expect(await readFile(fileOf(name), 'utf8')).toContain(`- [x] call ${name}`))
  }
  expect(await called()).toEqual([top, middle, low])
  await openView('Archive')
  await page.waitForSelector('.page-list-task', { hidden: true })
  await pressTogether(page, 'Control', '[')
  await eventually(async () => expect(await called()).toEqual([top]))
  expect((await titles()).filter(title => [top, middle, low].includes(title))).toEqual([middle, low, top])
})
