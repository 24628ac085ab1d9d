import { appendFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { KeyInput, Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { boxOf } from './harness/boxOf'
import { eventually } from './harness/eventually'
import { exposeServices } from './harness/exposeServices'
import { openFirstVault } from './harness/openFirstVault'
import { openPage } from './harness/openPage'
import { type Application, startApplication } from './harness/startApplication'

let application: Application
let page: Page

beforeAll(async () => {
  application = await startApplication({
    files: {
      'Plan.md': '',
      'Other.md': 'other',
      'Third.md': '',
      'Fourth.md': '',
      'Trips/Rome.md': 'see [[Fifth]]',
      'Fifth.md': '',
    },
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

/** As the keys of a keyboard: where the page leaves them to the browser, that undoes too. */
async function undo(): Promise<void> {
  await page.keyboard.down('Control')
  await page.keyboard.press('z', { commands: ['undo'] })
  await page.keyboard.up('Control')
}

async function writeMore(): Promise<void> {
  await openPage(page, 'Other')
  await page.locator('.ProseMirror').click()
  await press('Control+End')
  await page.keyboard.type(' and more')
}

const rowOf = (title: string) => `[aria-label="Pages"] [role="treeitem"][title="${title}"]`

async function choose(title: string, choice: string): Promise<void> {
  await page.click(rowOf(title), { button: 'right' })
  await page.locator(`[role="menu"] ::-p-text(${choice})`).click()
}

async function deleteAsked(title: string): Promise<void> {
  await choose(title, 'Delete')
  await page.locator('.confirm-dialog footer button').click()
  await page.waitForSelector('.confirm-dialog', { hidden: true })
}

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
})

test('what was typed without a pause is undone line by line', async () => {
  await openPage(page, 'Third')
  await page.locator('.ProseMirror').click()
  await page.keyboard.type('- one\ntwo\nthree')
  await press('Control+z')
  await holds('onetwo')
  await press('Control+z')
  await holds('one')
})

test('what takes over 200 letters of a page leaves a version of it, undo too, and less than that leaves none', async () => {
  const long = 'Beans are sown in May. '.repeat(3) + Array.from({ length: 40 }, (_, at) => `word${at}`).join(' ')
  const diagram = `<mermaid-component expression="${long.replaceAll('word', 'step')}"></mermaid-component>`
  const content = `<p>a line</p>${diagram}`
  await page.evaluate(content => window.services.entities.page.create({ title: 'Thoughts', content }), content)
  await openPage(page, 'Thoughts')
  await page.locator('.ProseMirror ::-p-text(a line)').click()
  await press('End')
  await page.keyboard.type(' short')
  await press('Control+Backspace')
  await page.keyboard.sendCharacter(long)
  await press('Control+z')
  await eventually(async () => expect((await versionsOf('Thoughts')).join()).toContain('word39'))
  expect((await versionsOf('Thoughts')).join()).not.toContain('short')
  await press('End', 'Delete', 'Delete')
  await eventually(async () => expect((await versionsOf('Thoughts')).join()).toContain('step39'))
})

test('a short note that one letter replaces leaves a version, and a sentence that is written anew leaves none', async () => {
  await page.evaluate(() => window.services.entities.page.create({ title: 'Garage', content: '' }))
  await openPage(page, 'Garage')
  await page.locator('.ProseMirror').click()
  const note = 'Tyres are at Baumann, box 114.\nDoor code 5582, ring twice.\nPay 86 in cash.'
  for (const text of ['Dear John, thanks for your letter', note, 'x']) {
    await press('Control+a')
    await page.keyboard.type(text)
  }
  await eventually(async () => expect((await versionsOf('Garage')).join()).toContain('5582'))
  expect((await versionsOf('Garage')).join()).not.toContain('John')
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

test('once a task above the text of a day was deleted or ticked, undo leaves that text alone', async () => {
  await page.evaluate(() => {
    const { page, task } = window.services.entities
    const start = { date: null, dateTime: new Date(), timeZone: null }
    const taskOf = (text: string) =>
      task.createFromProperties({ id: crypto.randomUUID(), completed: false, text, start })
    return page.create({ title: 'Chores', content: `<ul>${taskOf('sweep')}${taskOf('mop')}</ul>` })
  })
  await page.locator('nav ::-p-text(My Day)').click()
  await page.locator('.ProseMirror').click()
  await page.keyboard.type('sunny')
  await page.waitForSelector('[aria-label=mop]')
  await press('Control+Home', 'ArrowUp', 'Backspace')
  await page.waitForSelector('[aria-label=mop]', { hidden: true })
  await undo()
  await holds('sunny')
  await page.locator('[role=checkbox][aria-label=sweep]').click()
  await undo()
  await holds('sunny')
})

test('once an event beside a day was changed, undo leaves the text of the day alone until a click into it', async () => {
  async function save(): Promise<void> {
    await page.locator('button::-p-text(Save)').click()
    await page.waitForSelector('[aria-label=Title]', { hidden: true })
  }
  await page.locator('[aria-label=Timeline]').click()
  await page.locator('[aria-label="New Event"]').click()
  await page.waitForSelector('input[aria-label=Title]:focus')
  await page.keyboard.type('Gym')
  await save()
  await page.locator('.ProseMirror').click()
  await press('Control+End')
  await page.keyboard.type(' and warm')

  await page.locator('.my-day-panel ::-p-text(Gym)').click()
  await page.locator('[aria-label="Edit Event"]').click()
  await page.locator('[aria-label="Start time"] button').click()
  await page.locator('input[placeholder="Start time"]').fill('6:00pm')
  await press('Enter')
  await save()
  await undo()
  await holds('sunny and warm')
  await page.locator('.ProseMirror').click()
  await undo()
  await holds('sunny')
  await page.locator('[aria-label=Timeline]').click()
})

test('a choice in a list that changes the text is undone there', async () => {
  const language = (name: string) => page.waitForSelector(`[aria-label="Language: ${name}"]`)
  const content = '<pre><code>tea</code></pre>'
  await page.evaluate(content => window.services.entities.page.create({ title: 'Recipe', content }), content)
  await openPage(page, 'Recipe')
  await (await language('Select language'))!.click()
  await page.waitForSelector('[placeholder="Search languages"]:focus')
  await page.keyboard.type('python\n')
  await language('python')
  await undo()
  await language('Select language')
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

test.each([
  {
    deed: 'a page was moved',
    act: async () => {
      const { x, y } = await boxOf(page, rowOf('Other'))
      const below = await boxOf(page, rowOf('Third'))
      await page.mouse.move(x + 40, y + 10)
      await page.mouse.down()
      await page.mouse.move(below.x + 40, below.y + below.height - 2, { steps: 5 })
      await page.mouse.up()
    },
  },
  { deed: 'a page was pinned', act: () => choose('Fourth', 'Pin to Sidebar') },
  {
    deed: 'a page was renamed',
    act: async () => {
      await choose('Fourth', 'Rename')
      await page.waitForSelector('.name-field:focus')
      await page.keyboard.type('Sixth\n')
      await page.waitForSelector('.ProseMirror:focus')
    },
  },
  {
    deed: 'a new folder kept the name that it was offered',
    act: async () => {
      await choose('Trips', 'New Folder')
      await page.waitForSelector('.name-field:focus')
      await press('Enter')
      await page.waitForSelector('.ProseMirror:focus')
    },
  },
  { deed: 'a linked page was deleted', act: () => deleteAsked('Fifth') },
  { deed: 'a folder was deleted', act: () => deleteAsked('Trips') },
  {
    deed: 'the icon of the page was chosen',
    act: async () => {
      await page.click('[aria-label="Icon of the page"]')
      await page.locator('[role=listbox] [role=option]').click()
      await page.waitForSelector('[role=listbox]', { hidden: true })
    },
  },
])('once $deed, undo leaves the text alone until the next click', async ({ act }) => {
  await writeMore()
  await act()
  await undo()
  await undo()
  await holds('other and more')
  await page.click(rowOf('Other'))
  await undo()
  await holds('other')
})

test.each([
  { deed: 'a menu of the sidebar was closed without a choice', act: () => page.click('.context-menu-backdrop') },
  {
    deed: 'the versions of a page were looked at',
    act: async () => {
      await page.locator('[role="menu"] ::-p-text(Version History)').click()
      await page.waitForSelector('[role="dialog"]')
      await press('Escape')
      await page.waitForSelector('[role="dialog"]', { hidden: true })
    },
  },
])('undo is for the text after $deed', async ({ act }) => {
  await writeMore()
  await page.click(rowOf('Third'), { button: 'right' })
  await page.waitForSelector('[role="menuitem"]')
  await act()
  await undo()
  await holds('other')
})

test('undo in the search bar changes nothing in the page behind it', async () => {
  await writeMore()
  await press('Control+k')
  await page.waitForFunction(() => document.activeElement?.localName === 'input')
  await page.keyboard.type('x')
  await page.waitForSelector('[role=search] .search-result ::-p-text(x)')
  await undo()
  await undo()
  expect(await page.evaluate(() => (document.activeElement as HTMLInputElement).value)).toBe('')
  await holds('other and more')
})
