import { addDays, nextMonday, startOfDay } from 'date-fns'
import type { KeyInput, Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { formatStoredDate } from '@/shared/dates'
import { boxOf } from './harness/boxOf'
import { eventually } from './harness/eventually'
import { exposeServices } from './harness/exposeServices'
import { openFirstVault } from './harness/openFirstVault'
import { pressTogether } from './harness/pressTogether'
import { type Application, startApplication } from './harness/startApplication'

let application: Application
let page: Page

beforeAll(async () => {
  const start = formatStoredDate({ date: addDays(startOfDay(new Date()), -3), dateTime: null, timeZone: null })
  application = await startApplication({
    files: {
      'Due.md': `- [ ] first  start:${start}\n- [ ] second  start:${start}\n`,
      'Plan.md': '- [ ] dig\n- [ ] sow',
      'Beds.md': '#garden',
    },
  })
  page = application.page
  await openFirstVault(page)
  await exposeServices(page)
  await page.waitForSelector('#sidebar ::-p-text(Plan)')
})
afterAll(() => application.remove())

const click = (selector: string) => page.locator(selector).click()
const press = (...keys: KeyInput[]) => pressTogether(page, ...keys)
const focuses = (selector: string) => page.waitForSelector(`${selector}:focus`)
/** What a screen reader would tell of the element with the focus. */
const active = () =>
  page.evaluate(() => {
    const id = document.activeElement?.getAttribute('aria-activedescendant')
    return (id && document.getElementById(id)?.innerText) || null
  })

test('the keys at a glance leave out what a local vault does not have', async () => {
  await page.keyboard.down('Control')
  const keys = await page.waitForSelector('.cheatsheet')
  const text = await keys!.evaluate(sheet => sheet.textContent)
  expect(text).toContain('Toggle page panel')
  expect(text).not.toMatch(/Share page|Ask the assistant/)
  await page.keyboard.up('Control')
})

test('an overdue task that was ticked stays in its place, and is taken back there', async () => {
  await click('nav ::-p-text(My Day)')
  await click('[aria-label="Overdue: 2"]')
  await page.waitForSelector('[aria-label=Overdue] .tick-box')
  // The rest of a double-click does not close the list again.
  await page.mouse.down({ clickCount: 2 })
  await page.mouse.up({ clickCount: 2 })
  const left = (count: number) => page.waitForSelector(`[aria-label="Overdue: ${count}"]`)
  const { x, y } = await boxOf(page, '[aria-label=Overdue] .tick-box')
  for (const count of [1, 2]) {
    await page.mouse.click(x + 5, y + 5)
    await left(count)
  }

  const focused = () => page.$eval('[aria-label=Overdue] .review-row:focus', row => row.textContent)
  await press('Space')
  await press('ArrowDown')
  await left(1)
  expect(await focused()).toContain('second')
  await press('ArrowUp')
  for (const key of ['t', 'Backspace', 'Space'] as const) await press(key)
  await left(2)
  expect(await focused()).toContain('first')
  await press('Escape')
})

test('a key in the list of overdue tasks means the row that has the focus', async () => {
  await click('[aria-label="Overdue: 2"]')
  await focuses('[aria-label=Overdue] .review-row')
  await press('ArrowDown')
  await press('Tab')
  await focuses('[aria-label=Overdue] [aria-label=second]')
  await press('Backspace')
  const texts = () => page.evaluate(() => window.services.entities.task.list().map(({ text }) => text))
  await eventually(async () =>
    expect((await texts()).toSorted()).toEqual(['dig', expect.stringMatching('first'), 'sow']),
  )
  // "Undo" leaves the list open, and the keys with it.
  await click('.notification-action')
  await page.waitForSelector('[aria-label=Overdue] [aria-label=second]')
  await press('ArrowDown')
  await focuses('[aria-label=Overdue] .review-row')
  await press('w')
  const days = () =>
    page.evaluate(() => window.services.entities.task.list().map(({ start }) => start?.date?.getTime()))
  await eventually(async () => expect(await days()).toContain(nextMonday(startOfDay(new Date())).getTime()))
  await press('m')
  await press('Escape')
  expect(await page.$eval('.ProseMirror', text => text.textContent)).not.toContain('m')
})

test('the days beside the page are one stop for Tab, and lead back to the text', async () => {
  await click('button[aria-label="Timeline"]')
  await page.waitForSelector('[aria-label=Days]')
  await page.focus('.my-day-panel [aria-label="Display Settings"]')
  await press('Tab')
  await focuses('[aria-label=Days]')
  const first = await active()
  for (let day = 0; day < 40; day++) await press('PageDown')
  const last = await active()
  expect(last).toContain(String(addDays(new Date(), 40).getDate()))
  expect(last).not.toBe(first)
  await press('Tab')
  expect(await page.$('[aria-label=Days] :focus, [aria-label=Days]:focus')).toBeNull()
  await page.focus('[aria-label=Days]')
  await press('Escape')
  await focuses('.ProseMirror')
})

test('Escape cancels a new event, and asks where something was typed', async () => {
  const open = async () => {
    await click('[aria-label="New Event"]')
    await focuses('[aria-label=Title]')
  }
  await open()
  await press('Escape')
  await page.waitForSelector('[aria-label=Event]', { hidden: true })
  await open()
  await page.keyboard.type('Yoga')
  await press('Escape')
  await page.waitForSelector('[aria-label="Discard event?"]')
  await press('Enter')
  await focuses('[aria-label=Title]')

  // Closing or reloading the window asks too.
  void page.reload().catch(() => {})
  await page.locator('::-p-text(What you have written in the open dialog is not saved yet)').wait()
  await page.locator('::-p-text(Keep Open)').click()
  await focuses('[aria-label=Title]')
  await press('Escape')
  await click('[aria-label="Discard event?"] .danger')
  await page.waitForSelector('[aria-label=Event]', { hidden: true })
  expect(await page.evaluate(() => window.services.entities.event.list())).toEqual([])
})

test.for([
  { name: 'New Page', selector: '#sidebar .new-page', type: 'page' as const },
  { name: 'New Folder', menu: '#sidebar [aria-haspopup=menu].sign', type: 'folder' as const },
])('a double-click on "$name" makes one, which gets what is typed next', async ({ name, selector, menu, type }) => {
  const count = () => page.evaluate(type => window.services.entities[type].list().length, type)
  const before = await count()
  if (menu) await click(menu)
  await page.waitForSelector(selector ?? `::-p-text(${name})`)
  const { x, y, width, height } = await boxOf(page, selector ?? `::-p-text(${name})`)
  await page.mouse.click(x + width / 2, y + height / 2, { count: 2, delay: 20 })
  await page.keyboard.type('Shed')
  await press('Enter')
  await page.waitForSelector('#sidebar ::-p-text(Shed)')
  expect(await count()).toBe(before + 1)
})

test('a double-click in a menu does not hit what lies beneath it', async () => {
  await page.click('nav .entry', { button: 'right', offset: { x: 10, y: 50 } })
  const choice = await page.waitForSelector('[role=menuitem] ::-p-text(Open in new Tab)')
  await choice!.click({ count: 2, delay: 20 })
  await page.waitForSelector('[role=tab][title^="My Day"]')
  expect(await page.$eval('[role=tab]', tab => tab.getAttribute('title'))).toBe('Shed')
})

test('a screen reader hears to which task a box belongs, also while one writes', async () => {
  await click('#sidebar ::-p-text(Plan)')
  await click('.task-text ::-p-text(sow)')
  await press('End')
  await page.keyboard.type(' peas')
  const session = await page.createCDPSession()
  const { nodes } = await session.send('Accessibility.getFullAXTree')
  const names = nodes.filter(({ role }) => role?.value === 'checkbox').map(({ name }) => String(name?.value).trim())
  expect(names).toEqual(['dig', expect.stringMatching(/^sow peas/)])
})

test('a screen reader comes to the end of a task before its date, also when it is done', async () => {
  await click('#sidebar ::-p-text(Due)')
  await click('.task-item-content:not(.completed) .task-checkbox')
  await page.waitForSelector('.completed')
  const session = await page.createCDPSession()
  const { nodes } = await session.send('Accessibility.getFullAXTree')
  const nameOf = (id?: string) => nodes.find(({ nodeId }) => nodeId === id)?.name?.value as string | undefined
  const lines = nodes.map(({ childIds = [] }) => childIds.map(nameOf))
  const dated = lines.filter(names => names.some(name => name?.startsWith('Date: ')))
  expect(dated.map(([, behindWords]) => behindWords)).toEqual([' ', ' '])
})

test('a screen reader hears in the timeline which task is done', async () => {
  await click('nav ::-p-text(My Day)')
  await page.waitForSelector('.my-day-panel ::-p-aria([name="Done task"])')
})

test('a screen reader hears which page is open, and that a new one has no title', async () => {
  await press('Control', 'n')
  await page.waitForSelector('[role=status] ::-p-text(Untitled page)')
  await page.keyboard.type('Kale')
  await press('Enter')
  await focuses('.ProseMirror[aria-label=Kale]')
  await click('#sidebar ::-p-text(Due)')
  await focuses('.ProseMirror[aria-label=Due]')
})

test('a screen reader hears what typing has highlighted: it is another row, in the same list', async () => {
  await click('nav ::-p-text(My Day)')
  await focuses('.ProseMirror')
  const lists = [
    { typed: '/ta', from: 'Task', letter: 'b', to: 'Table' },
    { typed: ' [[du', from: 'Due', letter: 'x', to: 'Create: dux' },
    { isSearch: true, typed: 'du', from: 'Due', letter: 'x', to: 'dux' },
  ]
  for (const { isSearch, typed, from, letter, to } of lists) {
    if (isSearch) await press('Control', 'k')
    await page.keyboard.type(typed)
    await eventually(async () => expect(await active()).toContain(from))
    const [list, row] = [await page.$('[role=listbox]'), await page.$('[role=option][aria-selected=true]')]
    await page.keyboard.type(letter)
    await eventually(async () => expect(await active()).toContain(to))
    expect(await list!.evaluate(({ isConnected }) => isConnected)).toBe(true)
    expect(await row!.evaluate(({ isConnected }) => isConnected)).toBe(false)
    await press('Escape')
  }
})

test('a screen reader hears whether Enter takes the label that is typed or the date before it', async () => {
  await click('#sidebar ::-p-text(Plan)')
  await click('.task-text ::-p-text(dig)')
  await press('End')
  for (const { typed, told } of [
    { typed: ' tomorrow', told: 'tomorrow' },
    { typed: ' #gar', told: '#garden' },
    { typed: 'den', told: 'tomorrow' },
  ]) {
    await page.keyboard.type(typed)
    await eventually(async () => expect(await active()).toBe(told))
  }
  await press('Escape')
})

test('whoever types on after an arrow stays at the suggestion to which it led', async () => {
  await page.evaluate(async () => {
    for (const title of ['Pine', 'Pink', 'Pint']) await window.services.entities.page.create({ title })
  })
  await click('#sidebar ::-p-text(Plan)')
  await click('.task-text ::-p-text(sow)')
  await press('End')
  const led = [
    { arrow: 'ArrowDown', from: 'Pink', letter: 'k', to: 'Pink' },
    { arrow: 'ArrowUp', from: 'Create: pin', letter: 'e', to: 'Create: pine' },
  ] as const
  for (const { arrow, from, letter, to } of led) {
    await page.keyboard.type(' [[pin')
    await page.waitForSelector('[role=option] ::-p-text(Pint)')
    await press(arrow)
    await eventually(async () => expect(await active()).toBe(from))
    await page.keyboard.type(letter)
    await page.waitForSelector('[role=option] ::-p-text(Pint)', { hidden: true })
    expect(await active()).toBe(to)
    await press('Escape')
  }
})
