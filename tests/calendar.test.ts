import { readFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { addDays, format, lastDayOfMonth, nextMonday } from 'date-fns'
import type { Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { toDayKey } from '@/shared/dates'
import { eventually } from './harness/eventually'
import { exposeServices } from './harness/exposeServices'
import { openFirstVault } from './harness/openFirstVault'
import { pressTogether } from './harness/pressTogether'
import { type Application, startApplication } from './harness/startApplication'

// The application inherits it; the clock of the test itself stays as it is.
const timeZone = 'Europe/Berlin'
process.env.TZ = timeZone

let application: Application
let page: Page
const opened: string[] = []
/** Noon of the application's day, which is the same day on nearly every clock. */
const today = new Date(`${new Intl.DateTimeFormat('en-CA', { timeZone }).format()}T12:00`)
const tomorrow = addDays(today, 1)
const written = (day: Date) => format(day, 'yyyyMMdd')

const event = (...lines: string[]) => ['BEGIN:VEVENT', ...lines, 'END:VEVENT']
const standUp = event(
  'UID:stand-up',
  'SUMMARY:Stand-up',
  'DTSTART;TZID=Eastern Standard Time:20240108T090000',
  'DURATION:PT30M',
  'RRULE:FREQ=WEEKLY;BYDAY=MO',
)
const review = (hour: number, status: string) =>
  event(
    'UID:review',
    'SUMMARY:Review',
    `DTSTART:${written(today)}T${hour}0000`,
    'DURATION:PT1H',
    `STATUS:${status}`,
    'DESCRIPTION:<img src=x onerror=alert(1)><a href="javascript:alert(1)">Bad</a> <a href="https://example.com/plan">Plan</a>',
  )
const lunch = (status: string) =>
  event('UID:lunch', 'SUMMARY:Lunch', `DTSTART:${written(today)}T120000`, `STATUS:${status}`)

let feed = { status: 200, lines: [...standUp, ...review(10, 'CONFIRMED'), ...lunch('CONFIRMED')] }
const server = createServer((_request, response) => {
  const lines = ['BEGIN:VCALENDAR', 'X-WR-CALNAME:Team', ...feed.lines, 'END:VCALENDAR']
  response.writeHead(feed.status).end(lines.join('\r\n'))
})

beforeAll(async () => {
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  application = await startApplication({
    answers: {
      openAddress: address => void opened.push(address),
    },
  })
  page = application.page
  await openFirstVault(page)
  await exposeServices(page)
  await showDay(today)
})
afterAll(async () => {
  server.close()
  await application.remove()
})

const click = (text: string, within = '') => page.locator(`${within} ::-p-text(${text})`.trim()).click()
const press = (label: string) => page.locator(`button[aria-label="${label}"]`).click()
const textsOf = (selector: string) =>
  page.$$eval(selector, found => found.map(element => (element as HTMLElement).innerText.replace(/\s+/g, ' ').trim()))
const showDay = (day: Date) =>
  page.evaluate(time => window.services.entities.myDay.open({ data: { date: new Date(time) } }), day.getTime())

/** The rows of a day that say that, without how soon they come. */
function expectRows(day: Date, name: RegExp, rows: string[]): Promise<void> {
  return eventually(async () => {
    const texts = await textsOf(`[data-day="${toDayKey(day)}"] .panel-entity`)
    expect(texts.filter(text => name.test(text)).map(text => text.replace(/ in \d.*/, ''))).toEqual(rows)
  })
}

async function inSettings(work: () => Promise<void>): Promise<void> {
  await press('Display Settings')
  await click('Calendar Settings')
  await work()
  await page.keyboard.press('Escape')
  await page.waitForSelector('.modal-container', { hidden: true })
}

async function choose(field: string, typed: string): Promise<void> {
  await page.locator(`[aria-label="${field}"] button`).click()
  await page.locator(`input[placeholder="${field}"]`).fill(typed)
  await page.keyboard.press('Enter')
}

test('a feed is added by its address, and its events stand at their hours', async () => {
  await press('Timeline')
  await inSettings(async () => {
    // A known address is refreshed at once. The key that closes the dialog must not press the button behind it.
    for (let time = 0; time < 3; time++) {
      await click('Add Calendar')
      await click('Add Calendar from URL')
      await page.waitForSelector('.address input:focus')
      await page.keyboard.type(` http://127.0.0.1:${(server.address() as AddressInfo).port}/team.ics \n`)
      await page.waitForSelector('.address', { hidden: true })
      expect(await page.$$('.calendar-source')).toHaveLength(1)
    }
    await page.waitForSelector('.calendar-source ::-p-text(Team)')
  })
  await expectRows(today, /Review|Lunch/, ['Review 10-11AM (1h)', 'Lunch 12PM'])

  // New York has summer time before Berlin.
  const year = today.getFullYear() + 1
  for (const [after, time] of [
    [new Date(year, 1, 1, 12), '3-3:30PM'],
    [new Date(year, 2, 14, 12), '2-2:30PM'],
  ] as const) {
    await showDay(nextMonday(after))
    await expectRows(nextMonday(after), /Stand-up/, [`Stand-up ${time} (30m)`])
  }
  await press('Show Hours')
  // They are there again when one comes back from elsewhere.
  await click('All Pages', 'nav')
  await showDay(nextMonday(new Date(year, 2, 14, 12)))
  await page.waitForSelector('.block[style*="top: 840px"] ::-p-text(Stand-up, 2 PM)')
  await press('Show List')
  await showDay(today)
})

test('the timeline begins with the day that is shown, also the last of a month, and names its month', async () => {
  for (const day of [lastDayOfMonth(today), addDays(today, 100)]) {
    await showDay(day)
    await page.waitForSelector(`.my-day-panel header ::-p-text(${format(day, 'MMMM, yyyy')})`)
    // From here the next day is asked for, as the next morning does it.
    await pressTogether(page, 'Control', 't')
    await page.waitForSelector('.new-tab')
  }
  await showDay(today)
})

test("of a stranger's description only the links to the web work", async () => {
  await click('Review', '.my-day-panel')
  await click('Bad', '.event-description')
  await click('Plan', '.event-description')
  await eventually(() => expect(opened).toEqual(['https://example.com/plan']))
  expect(await page.$('.event-description img')).toBeNull()
  await page.keyboard.press('Escape')
})

test('what changes in the feed follows, a failure is told and costs nothing, and a hidden calendar is gone', async () => {
  feed.lines = [...standUp, ...review(15, 'CONFIRMED'), ...lunch('CANCELLED')]
  await inSettings(async () => {
    await press('Refresh')
    await expectRows(today, /Review|Lunch/, ['Review 3-4PM (1h)'])
    feed = { status: 404, lines: [] }
    await press('Refresh')
    await page.waitForSelector('::-p-text(There is no calendar at this address)')
  })
  await expectRows(today, /Review/, ['Review 3-4PM (1h)'])

  await press('Display Settings')
  await click('Team', '.calendar-row')
  await expectRows(today, /Review/, [])
  await click('Team', '.calendar-row')
  await expectRows(today, /Review/, ['Review 3-4PM (1h)'])
  await page.keyboard.press('Escape')
})

test('the rows stay where they are while weeks are added above them', async () => {
  const jumps = await page.$eval('.my-day-panel .days', async list => {
    const frame = () => new Promise(requestAnimationFrame)
    const found: number[] = []
    for (let step = 0; step < 40; step++) {
      const row = [...list.querySelectorAll('.cell')].find(cell => cell.getBoundingClientRect().top > 100)!
      const before = row.getBoundingClientRect().top
      list.scrollTop -= 80
      await frame().then(frame)
      found.push(row.getBoundingClientRect().top - before)
    }
    return found
  })
  expect(new Set(jumps)).toEqual(new Set([80]))
  await click('Go To Current Day')
  await expectRows(today, /Review/, ['Review 3-4PM (1h)'])
})

test('an own event is made, repeated, moved for one day, found in its file, and gets notes', async () => {
  await press('New Event')
  await page.waitForSelector('[aria-label="Title"]:focus')
  await page.keyboard.type('Yoga')
  await choose('Start time', '7:10am')
  await page.type('textarea', 'Bring a mat\nand water')
  await page.locator('[aria-label="Repeat"] button').click()
  await click('Every day')
  await click('Save')
  await expectRows(tomorrow, /Yoga/, ['Yoga 7:10-8:10AM (1h)'])

  await click('Yoga', `[data-day="${toDayKey(tomorrow)}"]`)
  await press('Edit Event')
  await choose('Start time', '6:00pm')
  await click('Save')
  await expectRows(tomorrow, /Yoga/, ['Yoga 6-7PM (1h)'])
  await expectRows(today, /Yoga/, ['Yoga 7:10-8:10AM (1h)'])
  await eventually(async () => {
    const file = await readFile(join(application.folder, '.events', 'Yoga.md'), 'utf8')
    expect(file).toMatch(new RegExp(`RRULE:FREQ=DAILY[^]*EXDATE:${written(tomorrow)}[^]*Bring a mat\\s+and water`))
  })

  await click('Yoga', `[data-day="${toDayKey(tomorrow)}"]`)
  await click('Add Meeting Notes')
  await page.waitForSelector('.ProseMirror ::-p-text(Action items:)')
  await eventually(async () =>
    expect(await readFile(join(application.folder, 'Yoga.md'), 'utf8')).toContain('#meeting-notes'),
  )
})
