import { mkdtemp, readFile, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import type { KeyInput } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { eventually } from './harness/eventually'
import { exposeServices } from './harness/exposeServices'
import { openFirstVault } from './harness/openFirstVault'
import { pressTogether } from './harness/pressTogether'
import { type Application, startApplication } from './harness/startApplication'

const settings = '[role="dialog"][aria-label="Settings"]'
const code = '```sh\necho #work\n```\n\n```mermaid\ngraph TD\nstyle a fill: #work\n```\n'

let application: Application
let pickedFolder: string | undefined

beforeAll(async () => {
  application = await startApplication({
    files: { 'Plan.md': `At #work in the #workshop, \`#work\`\n\n${code}`, 'Chores.md': '- [ ] sweep #home\n' },
    answers: {
      openDirectory: () => Promise.resolve(pickedFolder ?? application.folder),
      openFiles: () => Promise.resolve(['Plan.md', 'Trip.md'].map(name => join(pickedFolder!, name))),
    },
  })
  await openFirstVault(application.page)
})
afterAll(() => application.remove())

const read = (name: string) => readFile(join(application.folder, name), 'utf8')
const click = (text: string) => application.page.locator(`::-p-aria([name="${text}"][role="button"])`).click()

const press = (...keys: KeyInput[]) => pressTogether(application.page, ...keys)

async function openTab(name: string): Promise<void> {
  if (!(await application.page.$(settings))) await click('My account')
  await application.page.locator(`${settings} nav ::-p-text(${name})`).click()
  await application.page.waitForSelector(`.settings-page ::-p-text(${name})`)
}

async function closeSettings(): Promise<void> {
  await press('Escape')
  await application.page.waitForSelector(settings, { hidden: true })
}

async function typeInto(field: string, text: string): Promise<void> {
  await application.page.locator(field).click()
  await press('Control', 'a')
  await application.page.keyboard.type(text)
}

test('a label is renamed and merged in the files, and nowhere in code, and their pages do not pass for edited', async () => {
  await exposeServices(application.page)
  const listTimes = () =>
    application.page.evaluate(() =>
      window.services.entities.page
        .list()
        .map(({ title, updatedAt }) => title + updatedAt)
        .sort(),
    )
  await application.page.waitForSelector('.ProseMirror:focus')
  await eventually(async () => expect(await listTimes()).toHaveLength(3))
  const times = await listTimes()
  await press('Control', ',')
  await application.page.waitForSelector(settings)
  await openTab('Labels')
  await typeInto('[aria-label="Name of #work"]', ' day job \n')
  await eventually(async () => expect(await read('Plan.md')).toContain('At #day-job in the #workshop, `#work`'))
  expect(await read('Plan.md')).toContain(code.trim())

  await typeInto('[aria-label="Name of #home"]', 'workshop\n')
  await application.page.waitForSelector('[aria-label="Merge Labels"]')
  await press('Shift', 'Enter')
  await eventually(async () => expect(await read('Chores.md')).toContain('sweep #workshop'))
  await application.page.waitForSelector('[aria-label="Merge Labels"]', { hidden: true })
  expect(await listTimes()).toEqual(times)
  await closeSettings()
})

test('a label is deleted from the files and leaves its sentences whole, and the focus stays in the settings', async () => {
  const { page } = application
  const deleteButton = '[aria-label="Delete #workshop"]'
  await openTab('Labels')
  await page.focus(deleteButton)
  // Held for too long, and pressed once more, Enter deletes nothing.
  for (let times = 0; times < 20; times++) await page.keyboard.down('Enter')
  await page.keyboard.up('Enter')
  await page.waitForSelector('[aria-label="Delete Label"] :focus')
  await press('Enter')
  await page.waitForSelector('[aria-label="Delete Label"]', { hidden: true })
  await press('Enter')
  await page.waitForSelector('[aria-label="Delete Label"]')
  await press('Shift', 'Enter')
  await page.waitForSelector(deleteButton, { hidden: true })
  await eventually(async () => expect(await read('Plan.md')).toContain('in the workshop, `#work`'))
  await eventually(async () => expect(await read('Chores.md')).toBe('- [ ] sweep \n'))
  await press('Tab')
  await page.waitForFunction(dialog => document.activeElement?.closest(dialog), {}, settings)
  await closeSettings()
})

test('choices act at once and are the same after a restart', async () => {
  const sidebar = () => application.page.$$eval('button.entry[title]', all => all.map(entry => entry.title))
  await openTab('Appearance')
  await click('Light Theme')
  await application.page.waitForSelector('html.theme-light')

  await openTab('Preferences')
  await application.page.locator('::-p-text(Enable Quick Capture)').click()

  await openTab('Sidebar')
  await application.page.locator('.movable ::-p-text(Archive)').click()
  await press('ArrowUp')
  await press('ArrowUp')
  await eventually(async () => expect(await sidebar()).toEqual(['Archive', 'Active', 'All Pages']))

  await openTab('Keybinds')
  await application.page.locator('::-p-text(Open settings)').click()
  await press('Escape')
  await application.page.locator('::-p-text(Open settings)').click()
  // Texts keep the first two.
  await press('b')
  await press('Control', 'c')
  await press('Control', 'b')

  await openTab('Overview')
  await typeInto('#vault-name', 'Garden')
  await closeSettings()
  await application.restart()

  await application.page.waitForSelector('html.theme-light [aria-label="Vault Garden"]')
  await eventually(async () => expect(await sidebar()).toEqual(['Archive', 'Active', 'All Pages']))
  expect(await application.page.evaluate('hostBridge.store.get("quickCaptureOptions.allowQuickCapture")')).toBe(false)
  // The old keys would open what the new ones then close. Without a choice, the new ones would make bold text.
  await application.page.waitForSelector('.ProseMirror:focus')
  await press('Control', ',')
  await press('Control', 'b')
  await application.page.waitForSelector(settings)
  await closeSettings()
})

test('a folder and several files are imported beside what is there, and a removed vault leaves its files', async () => {
  const { page } = application
  pickedFolder = await mkdtemp(join(tmpdir(), 'velnor-notes-'))
  for (const name of ['Plan.md', 'Trip.md']) await writeFile(join(pickedFolder, name), 'From elsewhere')
  const choices = { 'Choose Folder': join(basename(pickedFolder), 'Plan.md'), 'Choose File': 'Trip.md' }
  for (const [button, imported] of Object.entries(choices)) {
    await click('Vault Garden')
    await page.locator('[role="menuitem"] ::-p-text(Import)').click()
    await click(button)
    await eventually(async () => expect(await read(imported)).toContain('From elsewhere'))
    await page.waitForSelector('[role="dialog"]', { hidden: true })
  }
  await rm(pickedFolder, { recursive: true })

  const files = await readdir(application.folder, { recursive: true })
  await openTab('Overview')
  await click('Remove Vault')
  await click('Delete')
  await page.waitForSelector('::-p-text(Get Started)')
  expect(await readdir(application.folder, { recursive: true })).toEqual(expect.arrayContaining(files))
})
