import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { boxOf } from './harness/boxOf'
import { openFirstVault } from './harness/openFirstVault'
import { pressTogether } from './harness/pressTogether'
import { type Application, startApplication } from './harness/startApplication'

let application: Application

beforeAll(async () => {
  const day = new Date().setUTCHours(10, 0, 0, 0)
  application = await startApplication({
    files: { 'Trips/Rome.md': 'two', 'Work.md': `- [ ] pack  start:date:${day}\n- [ ] sleep`, 'Zoo.md': 'five' },
  })
  await openFirstVault(application.page)
  await application.page.locator(rowOf('Trips')).click()
})
afterAll(() => application.remove())

const rowOf = (name: string) => `[role="tree"][aria-label="Pages"] [role="treeitem"][title="${name}"]`

/** Presses 2 px above the lower edge, and lets go below it. */
async function slipOff(selector: string): Promise<void> {
  const { mouse } = application.page
  const { x, y, width, height } = await boxOf(application.page, selector)
  await mouse.move(x + width / 2, y + height - 2)
  await mouse.down()
  await mouse.move(x + width / 2, y + height + 3, { steps: 3 })
  await mouse.up()
}

test.each([
  {
    what: 'the box of a task',
    pressed: '[aria-label=Agenda] .tick-box',
    then: '[aria-label=Agenda] [aria-checked=true]',
  },
  { what: 'a fold', pressed: `${rowOf('Trips')} .fold`, then: `${rowOf('Trips')}[aria-expanded=false]` },
  { what: 'a fold again', pressed: `${rowOf('Trips')} .fold`, then: rowOf('Rome') },
  { what: 'a view', pressed: 'nav [title="All Pages"]', then: '.page-row[title="Zoo"]' },
  { what: 'the last page of a folder', pressed: rowOf('Rome'), then: '.ProseMirror ::-p-text(two)' },
])('a hand that slips off $what still clicks it', async ({ pressed, then }) => {
  await slipOff(pressed)
  await application.page.waitForSelector(then)
  expect(existsSync(join(application.folder, 'Trips/Rome.md'))).toBe(true)
})

test('a hand that slips off the date of a task selects nothing that the next letter replaces', async () => {
  const { page } = application
  await page.locator(rowOf('Work')).click()
  await slipOff('.ProseMirror [aria-label^="Date:"]')
  await page.waitForSelector('[aria-label="Date of the task"]')
  await page.keyboard.type('ed')
  await page.waitForSelector('.ProseMirror ::-p-text(packed)')
  expect(await page.$('.ProseMirror ::-p-text(sleep)')).not.toBeNull()
})

test('a double-click whose second press slips makes one page', async () => {
  const { page } = application
  const { x, y } = await boxOf(page, '#sidebar .new-page')
  for (const slip of [0, 4]) await page.mouse.click(x + 20 + slip, y + 10)
  await page.keyboard.type('Only one\n')
  await page.waitForSelector(rowOf('Only one'))
  expect(await page.$(rowOf('Untitled'))).toBeNull()
})

test.each(['.app-header .workspace-selector', '#sidebar [aria-label="New Folder or View"]'])(
  'the second press of a double-click does not close what %s has opened',
  async opener => {
    const { page } = application
    await page.click(opener)
    await page.waitForSelector('[role="menu"]')
    await page.mouse.down({ clickCount: 2 })
    await page.mouse.up({ clickCount: 2 })
    expect(await page.$('[role="menu"]')).not.toBeNull()
    await page.keyboard.press('Escape')
    await page.waitForSelector('[role="menu"]', { hidden: true })
  },
)

test('a double-click on a closed folder leaves it open', async () => {
  const { page } = application
  await page.click(rowOf('Trips'))
  await page.waitForSelector(`${rowOf('Trips')}[aria-expanded=false]`)
  await page.click(rowOf('Trips'), { count: 2 })
  await page.waitForSelector(`${rowOf('Trips')}[aria-expanded=true]`)
})

test('the click after a tab was dragged, but not to another place, counts', async () => {
  const { page } = application
  await pressTogether(page, 'Control', 't')
  const { x, y } = await boxOf(page, '[role="tab"]')
  await page.mouse.move(x + 20, y + 10)
  await page.mouse.down()
  await page.mouse.move(x + 32, y + 10, { steps: 3 })
  await page.mouse.up()
  const row = await boxOf(page, rowOf('Zoo'))
  await page.mouse.click(row.x + 40, row.y + 10)
  await page.waitForSelector('.ProseMirror ::-p-text(five)')
})
