import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { boxOf } from './harness/boxOf'
import { eventually } from './harness/eventually'
import { openFirstVault } from './harness/openFirstVault'
import { pressTogether } from './harness/pressTogether'
import { type Application, startApplication } from './harness/startApplication'

let application: Application

beforeAll(async () => {
  application = await startApplication({
    files: { 'Ideas.md': 'one', 'Trips/Rome.md': 'two', 'Trips/Oslo.md': 'three', 'Work.md': 'four', 'Zoo.md': 'five' },
  })
  await openFirstVault(application.page)
})
afterAll(() => application.remove())

/** The lines of a tree as they are seen; those inside a folder are indented. */
function lines(tree: string): Promise<string[]> {
  return application.page.$$eval(`[role="tree"][aria-label="${tree}"] [role="treeitem"]`, items =>
    items.map(item => '  '.repeat(Number(item.ariaLevel) - 1) + item.textContent.trim()),
  )
}

async function expectLines(tree: string, ...expected: string[]): Promise<void> {
  await eventually(async () => expect(await lines(tree)).toEqual(expected))
}

const nameOf = (name: string) => `[role="tree"][aria-label="Pages"] [role="treeitem"][title="${name}"] .name`

async function centreOf(name: string): Promise<{ x: number; y: number }> {
  const { x, y, height } = await boxOf(application.page, nameOf(name))
  return { x: x + 8, y: y + height / 2 }
}

async function drag(name: string, target: string, offset: number): Promise<void> {
  const { mouse } = application.page
  const [from, to] = [await centreOf(name), await centreOf(target)]
  await mouse.move(from.x, from.y)
  await mouse.down()
  await mouse.move(to.x, to.y + offset, { steps: 8 })
  await mouse.up()
}

async function chooseInMenu(name: string, action: string): Promise<void> {
  const { x, y } = await centreOf(name)
  await application.page.mouse.click(x, y, { button: 'right' })
  await application.page.locator(`[role="menuitem"] ::-p-text(${action})`).click()
}

const inVault = (path: string) => existsSync(join(application.folder, path))

test('pages are found, moved, named, pinned and put away in the sidebar, and it is all there after a restart', async () => {
  const { page } = application
  await expectLines('Pages', 'Ideas', 'Trips', 'Work', 'Zoo')
  await page.locator(nameOf('Trips')).click()
  await expectLines('Pages', 'Ideas', 'Trips', '  Oslo', '  Rome', 'Work', 'Zoo')

  // Each change moves the lines under the pointer.
  await drag('Ideas', 'Trips', 0)
  await expectLines('Pages', 'Trips', '  Oslo', '  Rome', '  Ideas', 'Work', 'Zoo')
  await drag('Zoo', 'Work', -9)
  await expectLines('Pages', 'Trips', '  Oslo', '  Rome', '  Ideas', 'Zoo', 'Work')
  await drag('Rome', 'Oslo', -9)
  await expectLines('Pages', 'Trips', '  Rome', '  Oslo', '  Ideas', 'Zoo', 'Work')
  await eventually(() => expect([inVault('Trips/Ideas.md'), inVault('Ideas.md')]).toEqual([true, false]))

  await page.focus('[role="tree"][aria-label="Pages"]')
  await page.keyboard.press('End')
  await page.keyboard.press('F2')
  await page.keyboard.type('Projects')
  await page.keyboard.press('Enter')
  await chooseInMenu('Oslo', 'Pin to Sidebar')
  await expectLines('Pinned', 'Oslo')
  await chooseInMenu('Zoo', 'Archive')
  await expectLines('Pages', 'Trips', '  Rome', '  Oslo', '  Ideas', 'Projects')

  await page.locator('nav ::-p-text(Archive)').click()
  await page.waitForSelector('.page-list [title="Zoo"]')
  // A hand can move while it clicks.
  const { x, y } = await centreOf('Rome')
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.mouse.move(x + 20, y + 5, { steps: 3 })
  await page.mouse.up()
  await page.waitForSelector('.ProseMirror ::-p-text(two)')

  await application.restart()
  await expectLines('Pinned', 'Oslo')
  await expectLines('Pages', 'Trips', '  Rome', '  Oslo', '  Ideas', 'Projects')
})

test('a page that is made in a closed folder can be seen there', async () => {
  const { page } = application
  await page.locator(nameOf('Trips')).click()
  await expectLines('Pages', 'Trips', 'Projects')
  await pressTogether(page, 'Control', 'n')
  await expectLines('Pages', 'Trips', '  Rome', '  Oslo', '  Ideas', '  Untitled', 'Projects')
})

test('whoever deletes the open page by keys goes on in the sidebar', async () => {
  const { page } = application
  const tree = '[role="tree"][aria-label="Pages"]'
  await page.locator(nameOf('Projects')).click()
  await page.waitForSelector('.ProseMirror ::-p-text(four)')
  await page.focus(tree)
  await page.keyboard.press('End')
  await pressTogether(page, 'Shift', 'F10')
  await page.waitForSelector('[role="menu"]:focus [role="menuitem"]')
  await page.keyboard.type('del')
  await page.keyboard.press('Enter')
  await page.waitForSelector('.new-tab')
  await expectLines('Pages', 'Trips', '  Rome', '  Oslo', '  Ideas', '  Untitled')
  await page.keyboard.press('ArrowUp')
  const activeRow = () =>
    page.$eval(tree, list => document.getElementById(list.getAttribute('aria-activedescendant') ?? '')?.title)
  await eventually(async () => expect(await activeRow()).toBe('Ideas'))
})
