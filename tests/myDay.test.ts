import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { addDays, set, startOfDay } from 'date-fns'
import type { KeyInput, Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { dailyDocTitleFromDate, formatStoredDate, toDayKey } from '@/shared/dates'
import { boxOf } from './harness/boxOf'
import { eventually } from './harness/eventually'
import { exposeServices } from './harness/exposeServices'
import { openFirstVault } from './harness/openFirstVault'
import { pressTogether } from './harness/pressTogether'
import { type Application, startApplication } from './harness/startApplication'

let application: Application
let page: Page
const today = new Date()
const yesterday = addDays(today, -1)

beforeAll(async () => {
  application = await startApplication({
    files: { 'Flat.md': `- [ ] pay the rent  start:date:${startOfDay(yesterday).getTime()}` },
  })
  page = application.page
  await openFirstVault(page)
})
afterAll(() => application.remove())

const fileOf = (day: Date) => join(application.folder, 'My Day', `${toDayKey(day)}.md`)
const press = async (...keys: KeyInput[]) => {
  for (const key of keys) await page.keyboard.press(key)
}
const pressWithCtrlShift = (key: KeyInput) => pressTogether(page, 'Control', 'Shift', key)

const textOf = (selector: string) => page.$eval(selector, element => (element as HTMLElement).innerText.trim())

async function expectDay(day: Date, text: string): Promise<void> {
  const isShown = async () => {
    expect([await textOf('h1'), await textOf('.ProseMirror')]).toEqual([dailyDocTitleFromDate(day), text])
  }
  await eventually(isShown)
}

async function expectInFile(path: string, text: string | RegExp): Promise<void> {
  await eventually(async () => expect(await readFile(path, 'utf8')).toMatch(text))
}

test('every day has its page: whoever steps to it goes on writing there', async () => {
  await expectDay(today, '')
  await page.keyboard.type('[ ] water the plants')
  await page.click('[name=myDayPrevTrigger]')
  await expectDay(yesterday, '')
  await page.keyboard.type('It rained')
  // Without a pause: the last letters are reported while the editor turns to the other day.
  await pressWithCtrlShift('>')
  await expectDay(today, 'water the plants')

  await expectInFile(fileOf(yesterday), /^It rained\s*$/)
  await expectInFile(fileOf(today), /^- \[ \] water the plants\s*$/)
})

test('after a look at another day, "My Day" leads back to where somebody was writing today', async () => {
  await press('End')
  await page.click('[name=myDayPrevTrigger]')
  await expectDay(yesterday, 'It rained')
  await pressTogether(page, 'Control', 't')
  await page.waitForSelector('.new-tab')
  await page.click('nav[aria-label=Views] button')
  await expectDay(today, 'water the plants')
  await page.waitForSelector('.ProseMirror:focus')
  await page.keyboard.type(' twice')
  await expectDay(today, 'water the plants twice')

  await pressTogether(page, 'Control', 'k')
  await page.waitForSelector('[role=search] input:focus')
  await pressWithCtrlShift('<')
  await expectDay(yesterday, 'It rained')
  await pressWithCtrlShift('d')
  await expectDay(today, 'water the plants twice')
  await page.waitForSelector('.ProseMirror:focus')
  await pressTogether(page, 'Control', 'Backspace')
  await press('Backspace')
  await expectDay(today, 'water the plants')
})

test('the timeline is there again as it was left', async () => {
  const timeline = '.entity-panel.timeline'
  for (const isOpen of [true, false]) {
    await pressWithCtrlShift('m')
    await page.waitForSelector(timeline, { hidden: !isOpen })
    await pressTogether(page, 'Control', 'n')
    await page.waitForSelector('textarea[aria-label=Title]:focus')
    await page.click('nav[aria-label=Views] button')
    await expectDay(today, 'water the plants')
    expect((await page.$(timeline)) !== null).toBe(isOpen)
  }
})

test('a timeline that lies over the text steps aside for whoever writes or clicks there', async () => {
  const timeline = '.entity-panel.timeline'
  const { innerWidth: width, innerHeight: height } = await page.evaluate(() => ({ innerWidth, innerHeight }))
  await page.setViewport({ width: 800, height })
  const clickBelowText = async () => {
    const { x, y } = await boxOf(page, '.editor-footer')
    await page.mouse.click(x + 80, y + 50)
  }
  for (const write of [() => press('Enter'), () => pressTogether(page, 'Control', 'x'), clickBelowText]) {
    await page.focus('.ProseMirror')
    await pressWithCtrlShift('m')
    await page.waitForSelector(timeline)
    await write()
    await page.waitForSelector(timeline, { hidden: true })
  }
  await pressTogether(page, 'Control', 'z')
  await page.setViewport({ width, height })
})

test('a task gets its day, its time and its repetition from the keyboard', async () => {
  await page.click('.task-date button')
  await page.waitForSelector('[role=menu]:focus')
  await press('ArrowDown', 'ArrowDown', 'Enter')
  await expectDay(today, 'water the plants tomorrow')

  await page.click('.task-date button')
  await page.waitForSelector('[role=menu]:focus')
  await press('t', 't', 't', 'ArrowRight')
  await page.waitForSelector('[placeholder="Pick Time"]:focus')
  await page.keyboard.type('9:15am')
  await press('Enter', 'r', 'Enter')
  await page.waitForSelector('[aria-label=Repeat]:focus')
  await press('ArrowDown', 'Enter')
  await page.waitForSelector('.ProseMirror:focus')

  const start = set(startOfDay(addDays(today, 1)), { hours: 9, minutes: 15 })
  await expectInFile(fileOf(today), new RegExp(`start:dateTime:${start.getTime()} rrule:\\S+:RRULE:FREQ=DAILY`))
})

test('what is overdue is moved to today and ticked off without leaving the page', async () => {
  await page.click('[aria-label="Overdue: 1"]')
  await page.waitForSelector('[aria-label=Overdue] .review-row:focus')
  await press('t')
  await page.waitForSelector('.ProseMirror:focus')
  await page.waitForSelector('[aria-label=Agenda] .review-row')
  // The editor puts the caret where it was a moment after it got the focus.
  await eventually(async () => {
    await press('Home', 'ArrowUp')
    expect(await page.$('[aria-label=Agenda] .review-row:focus')).not.toBeNull()
  })
  await press('Space')
  await page.waitForSelector('[aria-label=Agenda] [aria-checked=true]')
  const movedTo = formatStoredDate({ date: today, dateTime: null, timeZone: null })
  const flat = join(application.folder, 'Flat.md')
  await expectInFile(flat, `- [x] pay the rent  start:${movedTo}`)

  await press('Backspace')
  await expectInFile(flat, /^\s*$/)
  await page.locator('::-p-text(Undo)').click()
  await expectInFile(flat, `- [x] pay the rent  start:${movedTo}`)
})

test('where the agenda hides what is done, that stays until the pointer leaves the page, or a key goes on', async () => {
  const errands = join(application.folder, 'Errands.md')
  const start = `start:${formatStoredDate({ date: today, dateTime: null, timeZone: null })}`
  await writeFile(errands, `- [ ] bread  ${start}\n- [ ] milk  ${start}\n- [ ] eggs  ${start}`)
  await exposeServices(page)
  await page.evaluate(() => window.services.utils.navigation.openSettings('preferences'))
  await page.locator('::-p-text(Show Completed Tasks In Agenda)').click()
  await press('Escape')

  const listed = () => page.$$eval('[aria-label=Agenda] .review-text', texts => texts.map(text => text.textContent))
  await eventually(async () => expect(await listed()).toEqual(['bread', 'milk', 'eggs']))
  await page.click('[aria-label=Agenda] [aria-label=bread]')
  await expectInFile(errands, '- [x] bread')
  expect(await listed()).toEqual(['bread', 'milk', 'eggs'])
  // The latest comes first, as ever.
  await writeFile(
    join(application.folder, 'Calls.md'),
    `- [ ] call the bank  start:dateTime:${set(today, { hours: 12 }).getTime()}`,
  )
  await eventually(async () => expect(await listed()).toEqual(['call the bank', 'bread', 'milk', 'eggs']))
  await page.hover('#sidebar')
  await eventually(async () => expect(await listed()).toEqual(['call the bank', 'milk', 'eggs']))

  await page.click('[aria-label=Agenda] [aria-label=milk]')
  await expectInFile(errands, '- [x] milk')
  expect(await listed()).toEqual(['call the bank', 'milk', 'eggs'])
  await page.focus('[aria-label=Agenda] [role=list]')
  await press('ArrowUp')
  await eventually(async () => expect(await listed()).toEqual(['call the bank', 'eggs']))
})

test('a file that appears for an empty day is what the day shows', async () => {
  const tomorrow = addDays(today, 1)
  await page.click('[name=myDayNextTrigger]')
  await expectDay(tomorrow, '')
  await writeFile(fileOf(tomorrow), 'From elsewhere')
  await expectDay(tomorrow, 'From elsewhere')
})

test('the menu beside its title brings back what a day said before', async () => {
  const tomorrow = addDays(today, 1)
  await page.click('.ProseMirror')
  await pressTogether(page, 'Control', 'a')
  await page.keyboard.type('k')
  await expectInFile(fileOf(tomorrow), /^k$/m)
  await page.click('h1 [aria-label="Options of the page"]')
  const choice = await page.waitForSelector('[role=menu] ::-p-text(Version History)')
  expect(await page.$('[role=menu] ::-p-text(Delete)')).toBeNull()
  await choice!.click()
  await page.locator('.version-history ::-p-text(Restore)').click()
  await page.locator('.confirm-dialog .primary').click()
  await expectDay(tomorrow, 'From elsewhere')
})

test('an hour that is typed on the page of a coming day is meant there', async () => {
  const tomorrow = addDays(today, 1)
  await page.click('.ProseMirror')
  await press('End', 'Enter')
  await page.keyboard.type('[] yoga at 10')
  await page.waitForSelector('.suggestion-list')
  await press('Enter')
  await expectInFile(fileOf(tomorrow), `yoga  start:dateTime:${set(startOfDay(tomorrow), { hours: 10 }).getTime()}`)

  // In the morning or in the evening? On that day, and not at ten.
  await press('Enter')
  await page.keyboard.type('dentist at 7')
  await press('Enter')
  await expectInFile(fileOf(tomorrow), /dentist at 7 +start:date:\d+\n/)
})

test('on flights there and back, a task that is moved keeps the hour of each place', async () => {
  await page.click('[name=myDayPrevTrigger]')
  await exposeServices(page)
  await page.emulateTimezone('Europe/Berlin')
  const evening = await page.evaluate(() => new Date().setHours(21, 0, 0, 0))
  await writeFile(join(application.folder, 'Flight.md'), `- [ ] standup  start:dateTime:${evening}`)

  const hourIn = async (zone: string) => {
    await page.emulateTimezone(zone)
    return page.evaluate(() => {
      window.dispatchEvent(new Event('focus'))
      const { task } = window.services.entities
      const standup = task.list().find(({ text }) => text === 'standup')
      return standup && task.setToDate(standup, new Date()).start?.dateTime?.getHours()
    })
  }
  await eventually(async () => expect(await hourIn('Europe/Berlin')).toBe(21))
  // Browsers show the hour of the former zone after some changes only.
  for (const _ of [1, 2, 3]) {
    expect(await hourIn('America/New_York')).toBe(15)
    expect(await hourIn('Europe/Berlin')).toBe(21)
  }
})

test('whoever travels finds a task on its day, and changes it without moving it', async () => {
  const path = join(application.folder, 'Trip.md')
  const line = `pack  start:${formatStoredDate({ date: today, dateTime: null, timeZone: null })}`
  await writeFile(path, `- [ ] ${line}`)
  const tick = '[aria-label=Agenda] [aria-label=pack]'
  await page.waitForSelector(tick)

  await page.emulateTimezone('Pacific/Honolulu')
  await page.evaluate(() => window.dispatchEvent(new Event('focus')))
  await page.click('.ProseMirror')
  await page.click(tick)
  await expectInFile(path, `- [x] ${line}`)
  expect(await page.$('.ProseMirror:focus')).not.toBeNull()
  expect(await textOf('h1')).toBe(dailyDocTitleFromDate(today))
})

/** Runs in the page. */
function setClock(time: number): void {
  const Clock = Date
  const ahead = time - Clock.now()
  const now = () => Clock.now() + ahead
  globalThis.Date = new Proxy(Clock, {
    construct: (_, given) => Reflect.construct(Clock, given.length > 0 ? given : [now()]) as Date,
    get: (_, name) => (name === 'now' ? now : (Reflect.get(Clock, name) as unknown)),
  })
}

const morningOf = (day: Date) => set(day, { hours: 8 }).getTime()
const sleepUntil = (day: Date) => page.evaluate(setClock, morningOf(day))

async function wakeOn(day: Date): Promise<void> {
  await sleepUntil(day)
  await page.evaluate(() => window.dispatchEvent(new Event('focus')))
}

async function startOn(day: Date): Promise<void> {
  const { identifier } = await page.evaluateOnNewDocument(setClock, morningOf(day))
  await page.reload()
  await page.removeScriptToEvaluateOnNewDocument(identifier)
}

test('after a night the first words stand on the page of their own day, unless somebody has chosen where to write', async () => {
  await page.emulateTimezone('UTC')
  await page.evaluate(() => window.dispatchEvent(new Event('focus')))
  const morning = addDays(today, 3)
  await writeFile(fileOf(morning), '- [ ] Bob came')
  const isKnown = (day: string) => window.services.entities.page.list().some(({ dailyDoc }) => dailyDoc === day)
  await page.waitForFunction(isKnown, {}, toDayKey(morning))

  // Where this runs between midnight and three, My Day still counts the day before.
  await sleepUntil(addDays(morning, -1))
  await page.evaluate(() => window.dispatchEvent(new Event('focus')))
  await expectDay(addDays(morning, -1), '')
  await page.waitForSelector('.ProseMirror:focus')
  await sleepUntil(morning)
  await page.keyboard.type('buy milk')
  await expectInFile(fileOf(morning), /^buy milk\n- \[ \] Bob came\s*$/)

  await sleepUntil(addDays(morning, 1))
  await page.click('.ProseMirror ::-p-text(Bob came)')
  await press('End')
  await page.keyboard.type(' back')
  await expectInFile(fileOf(morning), /^buy milk\n- \[ \] Bob came back\s*$/)

  // Neither does the day change for what is written elsewhere.
  await sleepUntil(addDays(morning, 2))
  await pressTogether(page, 'Control', 'k')
  await page.waitForSelector('[role=search] input:focus')
  await page.keyboard.type('rent')
  expect(await page.$eval('[role=search] input', ({ value }) => value)).toBe('rent')
  await press('Escape')
  await page.click('[name=myDayPrevTrigger]')
  await expectDay(addDays(morning, -1), '')
  await page.keyboard.type('Slept well')
  await expectInFile(fileOf(addDays(morning, -1)), /^Slept well\s*$/)
})

test.each([
  { when: 'a start', begin: startOn, distance: 20 },
  { when: 'the day has turned by itself', begin: wakeOn, distance: 40 },
])(
  'after $when the first words of a planned day have a line of their own, and the next go on in it',
  async ({ begin, distance }) => {
    const morning = addDays(today, distance)
    await wakeOn(addDays(morning, -1))
    await expectDay(addDays(morning, -1), '')
    await page.click('[name=myDayNextTrigger]')
    await expectDay(morning, '')
    await page.keyboard.type('Meet Bob')
    await expectInFile(fileOf(morning), /^Meet Bob\s*$/)

    await begin(morning)
    await expectDay(morning, 'Meet Bob')
    await page.waitForSelector('.ProseMirror:focus')
    await page.keyboard.type('buy milk')
    await expectInFile(fileOf(morning), /^buy milk\nMeet Bob\s*$/)

    await startOn(morning)
    await page.waitForSelector('.ProseMirror:focus')
    await page.keyboard.type(' and bread')
    await expectInFile(fileOf(morning), /^buy milk and bread\nMeet Bob\s*$/)
  },
)

test('first words that are undone and typed again have a line of their own again', async () => {
  const morning = addDays(today, 60)
  await writeFile(fileOf(morning), 'Meet Bob')
  await wakeOn(morning)
  await expectDay(morning, 'Meet Bob')
  await page.waitForSelector('.ProseMirror:focus')
  const undo = () => pressTogether(page, 'Control', 'z')
  const lines = () => page.$$eval('.ProseMirror > *', blocks => blocks.map(block => block.textContent))
  const holds = (...expected: string[]) => eventually(async () => expect(await lines()).toEqual(expected))

  await page.keyboard.type('buy milk')
  await holds('buy milk', 'Meet Bob')
  await undo()
  await page.keyboard.type('buy bread')
  await holds('buy bread', 'Meet Bob')
  await undo()
  await undo()
  await pressWithCtrlShift('z')
  await page.keyboard.type(' today')
  await holds('buy bread today', 'Meet Bob')
})
