import type { Browser, Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { eventually } from './harness/eventually'
import { exposeServices } from './harness/exposeServices'
import { logIn } from './harness/logIn'
import { openFirstWebVault } from './harness/openFirstWebVault'
import { Phone } from './harness/Phone'
import { startBackend, type BackendProcess } from './harness/startBackend'
import { startWebBrowser } from './harness/startWebBrowser'
import { GoogleCalendarStandIn, OWN_CALENDAR, TEAM_CALENDAR } from './standIns/GoogleCalendarStandIn'

vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 })

const google = new GoogleCalendarStandIn()
const todayAt = (hour: number) => ({ dateTime: new Date(new Date().setHours(hour, 0, 0, 0)).toISOString() })
google.put(OWN_CALENDAR, {
  summary: 'Planning',
  start: todayAt(10),
  end: todayAt(11),
  organizer: { email: 'bob@example.org' },
  guestsCanModify: true,
  attendees: [
    { email: 'bob@example.org', organizer: true, responseStatus: 'accepted' },
    { email: OWN_CALENDAR, self: true, responseStatus: 'needsAction' },
  ],
})

let backend: BackendProcess
let browser: Browser
let page: Page

beforeAll(async () => {
  await google.start()
  const settings = { ...google.oauthSettings('GOOGLE'), VELNOR_GOOGLE_CALENDAR_API_URL: google.url }
  ;[backend, browser] = await Promise.all([startBackend(settings), startWebBrowser()])
  page = await browser.newPage()
  // High enough for what is notified below the rows.
  await page.setViewport({ width: 1200, height: 1200 })
})
afterAll(async () => {
  google.stop()
  await Promise.all([browser.close(), backend.remove()])
})

const click = (text: string, within = '') => page.locator(`${within} ::-p-text("${text}")`.trim()).click()
const press = (label: string) => page.locator(`button[aria-label="${label}"]`).click()
/** Until its form has gone, a click elsewhere only closes that. */
async function save(): Promise<void> {
  await click('Save')
  await page.waitForSelector('[aria-label="Title"]', { hidden: true })
}
const shows = (name: string, hidden = false) => page.waitForSelector(`.my-day-panel ::-p-text(${name})`, { hidden })
const holds = (calendarId: string, names: string[]) =>
  eventually(() => expect(google.eventsOf(calendarId).map(({ summary }) => summary)).toEqual(names))

test('a connected account has its events in My Day, also those that come later', async () => {
  await openFirstWebVault(page, backend, await backend.register())
  await click('See your Google Calendar events')
  await page.waitForSelector('.integration-button.connected')
  await page.bringToFront()
  await click('Continue')
  await press('Timeline')
  await shows('Planning')

  await eventually(() => expect(google.requests.filter(({ path }) => path.endsWith('/watch'))).toHaveLength(2))
  google.put(TEAM_CALENDAR, { summary: 'Retro', start: todayAt(15), end: todayAt(16) })
  await shows('Retro')
  // In the colour of its calendar.
  await page.waitForSelector('.my-day-panel [style*="22, 167, 101"]')
})

test('an answer to an invitation reaches Google, also when its token has run out', async () => {
  google.accessToken = 'newer-token'
  await click('Planning', '.my-day-panel')
  await page.locator('.a-select').click()
  await click('Maybe', '[role="listbox"]')
  await eventually(() => expect(google.eventsOf(OWN_CALENDAR)[0]!.attendees![1]!.responseStatus).toBe('tentative'))
  await page.keyboard.press('Escape')
})

test('guests who answer or are invited while a form is open stay as they are', async () => {
  const guestsOf = () =>
    google.eventsOf(OWN_CALENDAR)[0]!.attendees!.map(({ email, responseStatus }) => `${email} ${responseStatus}`)
  const answer = (email: string, responseStatus: string) => {
    const [event] = google.eventsOf(OWN_CALENDAR)
    const others = event!.attendees!.filter(guest => guest.email !== email)
    google.put(OWN_CALENDAR, { ...event, attendees: [...others, { email, responseStatus }] })
  }
  await click('Planning', '.my-day-panel')
  await press('Edit Event')
  answer('dora@example.org', 'accepted')
  await page.locator('[aria-label="Add guests"]').fill('eve@example.org')
  // The first time, Bob answers between the reading of the event and its change.
  google.beforeChange = () => answer('bob@example.org', 'declined')
  await click('Save')
  const expected = ['bob@example.org declined', 'dora@example.org accepted', 'eve@example.org undefined']
  await eventually(() => expect(guestsOf().sort()).toEqual([`${OWN_CALENDAR} tentative`, ...expected]))
})

test('an account that Google refuses is connected again, and read at once with its new calendars', async () => {
  Object.assign(google, { accessToken: 'third-token', refreshToken: 'second-refresh-token' })
  await exposeServices(page)
  await page.evaluate(() => {
    const { entities, workers } = window.services
    workers.integrations.emit('integrations manual run', { vaultId: entities.vault.active!.id })
  })
  await shows('Google has refused access to ann@example.org')
  google.calendars.push({ id: 'choir', summary: 'Choir', accessRole: 'reader' })
  await click('Connect Again', '.my-day-panel')
  await page.bringToFront()
  await shows('Google has refused access', true)
  await page.evaluate(() => window.services.utils.navigation.openSettings('calendars'))
  await page.waitForSelector('::-p-text(Choir)')
  await page.keyboard.press('Escape')
})

test('an event is made, moved to another calendar and deleted', async () => {
  async function saveIn(calendarId: string, calendar = calendarId): Promise<void> {
    await page.locator('[aria-label="Calendar"] button').click()
    await click(calendar, '[role="listbox"]')
    await click('Save')
    await page.waitForSelector('.modal-container', { hidden: true })
    // Until it is back from Google, the row is that of a draft or of the former event.
    const isBack = (id: string) =>
      window.services.entities.event.list().some(event => event.summary === 'Yoga' && event.calendarId === id)
    await page.waitForFunction(isBack, {}, calendarId)
  }
  await press('New Event')
  await page.waitForSelector('[aria-label="Title"]:focus')
  await page.keyboard.type('Yoga')
  // They join the list above the buttons, which must not lose the click for that.
  await page.locator('[aria-label="Add guests"]').fill('bob@example.org, dora@example.org')
  await saveIn(OWN_CALENDAR)
  await holds(OWN_CALENDAR, ['Planning', 'Yoga'])

  await click('Yoga', '.my-day-panel')
  await press('Edit Event')
  await saveIn(TEAM_CALENDAR, 'Team')
  await holds(TEAM_CALENDAR, ['Retro', 'Yoga'])
  await holds(OWN_CALENDAR, ['Planning'])

  await click('Yoga', '.my-day-panel')
  await press('Edit Event')
  await press('Delete Event')
  await page.waitForSelector('::-p-text(Google tells the guests that it is cancelled)')
  await click('Delete', '[role="dialog"] footer')
  await holds(TEAM_CALENDAR, ['Retro'])
  await shows('Yoga', true)
})

// The backend gives Google 20 seconds. Meanwhile there is time for a phone.
test.concurrent('an account is connected on a phone', async () => {
  const phone = await Phone.open(browser, 'ios', backend.url)
  await logIn(phone.page, await backend.register())
  await phone.tap('Vault Name')
  await phone.page.keyboard.type('Notes')
  await phone.tapAll('Create Vault', 'Pages', 'Vaults')
  await phone.tap('Settings')
  await phone.tapAll('Calendars', 'Add Calendar', 'Add Google Calendar')
  await phone.sees(OWN_CALENDAR)
})

test.concurrent(
  'an event on which Google is late is not known yet, is open again with what was typed, and is saved once',
  async () => {
    const { summary } = google.put(OWN_CALENDAR, { summary: 'Lunch', start: todayAt(12), end: todayAt(13) })
    await shows(summary!)
    await click('Lunch', '.my-day-panel')
    await press('Edit Event')
    await page.locator('[aria-label="Title"]').fill('Brunch')
    google.fault = ({ method }) => (method === 'PATCH' ? 'late' : null)
    await click('Save')
    await page.mouse.click(5, 5)
    await page.waitForSelector('::-p-text(Google Calendar has not answered yet)')
    await click('Keep Editing')
    await page.waitForSelector('[aria-label="Title"]')
    expect(await page.$eval('[aria-label="Title"]', field => (field as HTMLInputElement).value)).toBe('Brunch')
    google.fault = null
    await save()
    await shows('Brunch')
    expect(google.requests.filter(({ body }) => (body as { summary?: string })?.summary === 'Brunch')).toHaveLength(1)
  },
)

test('what was typed stays when the form closes, and while a guest has no address', async () => {
  google.put(OWN_CALENDAR, { summary: 'Interview', start: todayAt(16), end: todayAt(17) })
  await shows('Interview')
  await click('Interview', '.my-day-panel')
  await press('Edit Event')
  await page.locator('[aria-label="Title"]').fill('Second talk')
  await page.mouse.click(5, 5)
  await page.waitForSelector('::-p-text(Discard changes?)')
  await click('Keep Editing')
  await page.locator('[aria-label="Add guests"]').fill('Bob, "Miller, Eve" <eve@example.org>')
  await click('Save')
  await page.waitForSelector('::-p-text(“Bob” has no e-mail address)')
  await press('Remove Bob')
  await save()
  await shows('Second talk')
  expect(google.eventsOf(OWN_CALENDAR).at(-1)!.attendees).toEqual([
    { email: 'eve@example.org', displayName: 'Miller, Eve' },
  ])
})

test('"Maybe" to a series without an answer is for all its days, and "Not Going" for one', async () => {
  const attendees = [{ email: OWN_CALENDAR, self: true, responseStatus: 'needsAction' }]
  const recurrence = ['RRULE:FREQ=DAILY;COUNT=3']
  google.put(OWN_CALENDAR, { summary: 'Tasting', recurrence, start: todayAt(14), end: todayAt(15), attendees })
  await shows('Tasting')
  async function answer(label: string): Promise<void> {
    await click('Tasting', '.my-day-panel')
    await page.locator('.a-select').click()
    await click(label, '[role="listbox"]')
    await page.keyboard.press('Escape')
  }
  const answers = () =>
    google
      .eventsOf(OWN_CALENDAR)
      .flatMap(event => (event.summary === 'Tasting' ? event.attendees![0]!.responseStatus : []))
  await answer('Maybe')
  await eventually(() => expect(answers()).toEqual(['tentative']))
  await answer('Not Going')
  await eventually(() => expect(answers()).toEqual(['tentative', 'declined']))
})

test('one day of a series is changed without the others', async () => {
  const recurrence = ['RRULE:FREQ=DAILY;COUNT=3']
  const { id } = google.put(OWN_CALENDAR, { summary: 'Standup', recurrence, start: todayAt(9), end: todayAt(10) })
  await shows('Standup')
  await click('Standup', '.my-day-panel')
  await press('Edit Event')
  await page.locator('[aria-label="Title"]').fill('Demo')
  await save()
  await shows('Demo')
  expect(await page.$$('.my-day-panel ::-p-text(Standup)')).toHaveLength(2)
  expect(google.eventsOf(OWN_CALENDAR).at(-1)).toMatchObject({ summary: 'Demo', recurringEventId: id })

  // A guest of all events is also invited to the day that was changed by itself, which keeps its title.
  await click('Standup', '.my-day-panel')
  await press('Edit Event')
  await click('All Events')
  await page.locator('[aria-label="Add guests"]').fill('eve@example.org')
  await click('Save')
  const invited = () =>
    google
      .eventsOf(OWN_CALENDAR)
      .flatMap(event => (event.attendees?.at(-1)?.email?.startsWith('eve') ? event.summary : []))
  await eventually(() => expect(invited()).toEqual(expect.arrayContaining(['Standup', 'Demo'])))
  expect(google.violations).toEqual([])
})
