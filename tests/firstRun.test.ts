import { appendFile, readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { toDayKey } from '@/shared/dates'
import { boxOf } from './harness/boxOf'
import { eventually } from './harness/eventually'
import { openFirstVault } from './harness/openFirstVault'
import { pressTogether } from './harness/pressTogether'
import { type Application, startApplication } from './harness/startApplication'

let application: Application
beforeAll(async () => {
  application = await startApplication()
})
afterAll(() => application.remove())

test('from the first window to a vault with its starter pages on disk', async () => {
  const { page, folder } = application
  await page.locator('::-p-text(Get Started)').click()
  await page.locator('::-p-text(New Vault)').click()
  await page.locator('[aria-label="Vault Name"]').fill('Notes')
  await page.keyboard.press('Enter')
  await page.waitForSelector('#app-frame')

  await eventually(async () => {
    const files = await readdir(join(folder, 'Notes'), { recursive: true })
    expect(files).toContain(join('Get Started with velnor', 'Welcome to velnor.md'))
  })
  const welcome = await readFile(join(folder, 'Notes', 'Get Started with velnor', 'Welcome to velnor.md'), 'utf8')
  expect(welcome).toContain('- [ ] ')
  expect(welcome).toContain('[[Connect Github and Jira')
})

test('a new page takes its title and its text from the first letters typed', async () => {
  const { page, folder } = application
  await pressTogether(page, 'Control', 'n')
  await page.waitForFunction(() => document.activeElement?.closest('.ProseMirror, [contenteditable], textarea, input'))
  await page.keyboard.type('Apollo')
  await page.keyboard.press('Enter')
  await page.keyboard.type('To the moon')
  await eventually(async () => expect(await readFile(join(folder, 'Notes', 'Apollo.md'), 'utf8')).toBe('To the moon\n'))
})

test('whoever does what the starter pages say finds what they promise', async () => {
  const { page, folder } = application
  const click = (selector: string) => page.locator(selector).click()
  const fileOf = (title: string) => join(folder, 'Notes', 'Get Started with velnor', `${title}.md`)
  const inWelcome = (text: RegExp) =>
    eventually(async () => expect(await readFile(fileOf('Welcome to velnor'), 'utf8')).toMatch(text))
  const clickBehind = async (task: string) => {
    const { x, y, width, height } = await boxOf(page, `.task-text ::-p-text(${task})`)
    await page.mouse.click(x + width - 2, y + height - 5)
    await page.keyboard.press('End')
  }

  await click('nav ::-p-text(My Day)')
  const acts: Record<string, () => Promise<unknown>> = {
    'Begin with': () => click('.ProseMirror .inline-document-link'),
    'set the status of this page to In Progress': async () => {
      await click('[aria-label^="Status"]')
      await click('[role="option"] ::-p-text(In Progress)')
    },
    'Pages with a status are listed in the “Active” view': async () => {
      await click('nav ::-p-text(Active)')
      await click('.page-row[title="Welcome to velnor"]')
    },
    'press Enter behind the last word, and write a task of your own': async () => {
      await clickBehind('press Enter behind')
      await page.keyboard.type('\nbuy milk')
      await inWelcome(/^- \[ \] buy milk/m)
    },
    'elsewhere, type /task first': async () => {
      await clickBehind('on your computer')
      await page.keyboard.press('ArrowDown')
      await page.keyboard.type('/task\nbuy bread')
      await inWelcome(/^- \[ \] buy bread/m)
    },
    'type a space and “tomorrow at 9” behind the last word, press Enter, and this task has a date': async () => {
      await clickBehind('on your computer')
      await page.keyboard.type(' tomorrow at 9')
      await page.waitForSelector('.suggestion-list')
      await page.keyboard.press('Enter')
      await inWelcome(/this task has a date +start:dateTime:/)
    },
    'Give this page a date, and it shows up in My Day when its time comes': async () => {
      await click('[aria-label="Options of the page"]')
      await page.locator('[role="menuitem"] ::-p-text(Schedule)').hover()
      await click('[role="menuitem"] ::-p-text(Today)')
      await click('nav ::-p-text(My Day)')
      await click('[aria-label=Agenda] ::-p-text(Welcome to velnor)')
    },
    'How that works stands in': () => click('.ProseMirror .inline-document-link'),
    'Once your accounts are connected': () => click('.tree-item[aria-label="Next Steps"]'),
    'click the vault icon and then “Import”': async () => {
      await click('[aria-label="Vault Notes"]')
      await click('[role="menuitem"] ::-p-text(Import)')
      await page.waitForSelector('::-p-text(Choose Folder)')
      await page.keyboard.press('Escape')
    },
    'Other programs may change these files at any time; you see it here at once': async () => {
      await appendFile(fileOf('Next Steps'), '\nFrom elsewhere\n')
      await page.waitForSelector('.ProseMirror ::-p-text(From elsewhere)')
    },
    'Give feedback from the help menu': async () => {
      await click('[aria-label="Show Help Menu"]')
      await click('[role="menuitem"] ::-p-text(Support and feedback)')
      await page.waitForSelector('[aria-label="Support and feedback"]')
      await page.keyboard.press('Escape')
      await click('nav ::-p-text(My Day)')
    },
    'Delete this text whenever you like, and start your day': async () => {
      await click('.ProseMirror')
      await pressTogether(page, 'Control', 'a')
      await page.keyboard.type('Rest')
      const today = join(folder, 'Notes', 'My Day', `${toDayKey(new Date())}.md`)
      await eventually(async () => expect(await readFile(today, 'utf8')).toBe('Rest\n'))
    },
  }
  for (const [sentence, act] of Object.entries(acts)) {
    await page.waitForFunction(text => document.querySelector('.ProseMirror')?.textContent.includes(text), {}, sentence)
    await act()
  }
}, 60_000)

test('a name for another vault is there again later, and meanwhile a calendar by address is added to the open one', async () => {
  const { page } = application
  const click = (selector: string) => page.locator(selector).click()
  async function openNewVault(): Promise<void> {
    await click('[aria-label="Vault Notes"]')
    await click('[role="menuitem"] ::-p-text(New Vault)')
    await click('[role="dialog"] ::-p-text(Start with clean slate)')
    await page.waitForSelector('[aria-label="Vault Name"]:focus')
  }
  await openNewVault()
  await page.keyboard.type('Garden')
  await page.keyboard.press('Escape')

  await click('[aria-label="Vault Notes"]')
  await click('[role="menuitem"] ::-p-text(Settings)')
  await click('[role="dialog"] ::-p-text(Calendars)')
  await click('::-p-text(Add Calendar)')
  await click('::-p-text(Add Calendar from URL)')
  await page.locator('[aria-label="Address of the calendar"]').fill('http://127.0.0.1:1/team.ics')
  await page.keyboard.press('Enter')
  await page.waitForSelector('::-p-text(team.ics)')
  await page.waitForSelector('[aria-label="Address of the calendar"]', { hidden: true })
  await page.keyboard.press('Escape')

  await openNewVault()
  expect(await page.$eval('[aria-label="Vault Name"]', field => (field as HTMLInputElement).value)).toBe('Garden')
  await page.keyboard.press('Escape')
}, 60_000)

test('who writes while a large folder is still being read goes on in its pages, and makes none a second time', async () => {
  const today = `My Day/${toDayKey(new Date())}.md`
  const many = Array.from({ length: 1500 }, (_, at): [string, string] => [
    `Old/Note ${at}.md`,
    'Some *words*\n'.repeat(50),
  ])
  const files = { ...Object.fromEntries(many), [today]: 'from the morning', 'Trips/Rome.md': 'far' }
  const large = await startApplication({ files })
  onTestFinished(() => large.remove())
  const { page, folder } = large
  await openFirstVault(page)
  await page.locator('.ProseMirror').click()
  await page.keyboard.type('see [[Rome]] ')
  const listDays = () => readdir(join(folder, 'My Day'))
  await vi.waitFor(
    async () => {
      const text = await readFile(join(folder, today), 'utf8')
      expect(
        text
          .split(/(?<=\]\]) |\n/)
          .filter(Boolean)
          .sort(),
      ).toEqual(['from the morning', 'see [[Rome]]'])
      expect(await listDays()).toHaveLength(1)
    },
    { timeout: 45_000, interval: 200 },
  )
  expect(await readdir(folder)).not.toContain('Rome.md')
}, 90_000)
