import type { Browser, KeyInput, Page } from 'puppeteer-core'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { eventually } from './harness/eventually'
import { logIn } from './harness/logIn'
import { openFirstWebVault } from './harness/openFirstWebVault'
import { passIntegrationsStep } from './harness/passIntegrationsStep'
import { pressTogether } from './harness/pressTogether'
import { startApplication, type Application } from './harness/startApplication'
import { startBackend, type BackendProcess } from './harness/startBackend'
import { startWebBrowser } from './harness/startWebBrowser'
import { connection, descriptionState, LinearStandIn } from './standIns/linear/LinearStandIn'

vi.setConfig({ testTimeout: 90_000, hookTimeout: 60_000 })

const linear = new LinearStandIn()
const [eng, des] = linear.teams
const [ann, bob] = linear.users
const createdAt = new Date().toISOString()
const comment = (id: string, text: string, fields: object) => ({
  ...{ id, createdAt, body: text, ...fields },
  bodyData: JSON.stringify({ type: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text }] }] }),
})
const crash = linear.add({
  title: 'Crash on an empty folder',
  priority: 1,
  descriptionState: descriptionState('It breaks at once.', 'Only on the first start.'),
  comments: connection(() => [
    comment('2', 'Mended today', { user: ann, parent: { id: '1' } }),
    comment('1', 'I see it too', { user: bob }),
  ]),
  history: connection(() => [
    { id: 'h', createdAt, actor: bob, fromTitle: '<b>Old</b>', toTitle: 'New', fromPriority: 0, toPriority: 1 },
  ]),
})
const logo = linear.add({ title: 'A calmer logo', team: des, priority: 2, state: linear.stateOf(des!, 'In Progress') })
const child = linear.add({
  title: 'Guard the reader',
  description: 'It **reads** anything.',
  descriptionState: null,
  parent: crash,
  assignee: bob,
  state: linear.stateOf(eng!, 'Done'),
})
linear.add({
  title: 'Start twice as fast',
  priority: 3,
  labels: linear.labels.slice(0, 2),
  project: linear.projects[0],
})

let backend: BackendProcess
let browser: Browser
let application: Application | undefined
let page: Page

beforeAll(async () => {
  await linear.start()
  ;[backend, browser] = await Promise.all([
    startBackend({ ...linear.oauthSettings('LINEAR'), VELNOR_LINEAR_API_URL: linear.url }),
    startWebBrowser(),
  ])
  page = await browser.newPage()
})
afterEach(() => expect(linear.violations.splice(0)).toEqual([]))
afterAll(async () => {
  linear.stop()
  await Promise.all([application?.remove(), browser.close(), backend.remove()])
})

const click = (text: string) => page.locator(`button::-p-text("${text}")`).click()
const press = (label: string) => page.locator(`button[aria-label="${label}"]`).click()
const sees = (text: string) => page.waitForSelector(`::-p-text("${text}")`)
const isGone = (selector: string) => page.waitForSelector(selector, { hidden: true })
const choose = (label: string) => page.locator(`.a-drop-down .label::-p-text("${label}")`).click()
const textsOf = (selector: string) => page.$$eval(selector, found => found.map(element => element.textContent.trim()))
const lists = (...keys: string[]) => eventually(async () => expect(await textsOf('.linear-issues .key')).toEqual(keys))

async function chooseTeams(): Promise<void> {
  for (const name of ['Engineering', 'Design']) await page.locator(`.linear-teams label::-p-text(${name})`).click()
  await click('Save')
  await isGone('.linear-teams')
}

async function pickByKeys(key: KeyInput, text: string): Promise<void> {
  await page.keyboard.press(key)
  await page.waitForSelector('.a-drop-down input:focus')
  await page.keyboard.type(text)
  await page.keyboard.press('Enter')
  await isGone('.a-drop-down')
}

test('somebody new connects on the web, and has their issues of two teams', async () => {
  await openFirstWebVault(page, backend, await backend.register())
  await passIntegrationsStep(page)
  await press('Connect Linear')
  await click('Connect Linear')
  await chooseTeams()
  await lists('ENG-1', 'DES-2', 'ENG-4')
  expect(await textsOf('.section-header .name')).toEqual(['Urgent', 'High', 'Medium'])
})

test('the keys change each property over there, also after the token has ended, and a refusal is taken back', async () => {
  linear.accessToken = 'the-next-day'
  await page.keyboard.press('ArrowDown')
  await pickByKeys('s', 'review')
  await pickByKeys('p', 'low')
  await lists('DES-2', 'ENG-4', 'ENG-1')
  await pickByKeys('l', 'bug')
  await pressTogether(page, 'Shift', 'P')
  await choose('Apollo')
  await eventually(() =>
    expect(crash).toMatchObject({
      state: { name: 'In Review' },
      priority: 4,
      labels: [{ id: 'bug' }],
      project: { id: 'apollo' },
    }),
  )

  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('ArrowUp')
  await page.waitForSelector('.linear-issue.selected ::-p-text(DES-2)')
  linear.refusesUpdates = true
  await pickByKeys('a', 'bob')
  await sees('Failed to update assignee. Please try again later.')
  await lists('DES-2', 'ENG-4', 'ENG-1')
  linear.refusesUpdates = false

  await page.locator('.linear-issue ::-p-text(DES-2)').click({ button: 'right' })
  await page.locator('[role="menuitem"]::-p-text(Assignee)').hover()
  await choose('Unassigned')
  await eventually(() => expect(logo.assignee).toBeUndefined())
  await page.keyboard.press('Escape')
  await lists('ENG-4', 'ENG-1')
})

test('an issue is read with its sub-issues, comments and history', async () => {
  await page.locator('.linear-issue ::-p-text(ENG-1)').click()
  await Promise.all(['It breaks at once.', 'Guard the reader', 'Mended today'].map(sees))
  expect(await textsOf('.thread .linear-activity-line b')).toEqual(['bob', 'ann'])
  await press('All')
  await sees('<b>Old</b>')
  await click('No Cycle')
  await choose('Cycle 1 (Active)')
  await eventually(() => expect(crash.cycle?.id).toBe('eng-c1'))
  await page.locator('.linear-issue-view .relative ::-p-text(Guard the reader)').click()
  await page.waitForSelector('.linear-rich-text strong::-p-text(reads)')
  await page.keyboard.press('Escape')
  await isGone('.linear-issue-view')
})

test('a view is built with every kind of filter, and one that is not saved leaves nothing', async () => {
  await press('New Filter')
  await click('+ Add Filter')
  await page.waitForSelector('.a-drop-down')
  await page.keyboard.press('Escape')
  await isGone('::-p-text(Select property)')
  await page.locator('.linear-view-editor footer ::-p-text(Cancel)').click()
  await isGone('.linear-view-menu ::-p-text(New Filter)')

  await press('New Filter')
  await page.locator('[placeholder="Linear Filter Name"]').fill('Bugs')
  const filters = {
    Status: 'In Review',
    Assignee: 'ann',
    Priority: 'Low',
    Cycle: 'Cycle 1',
    Project: 'Apollo',
    Labels: 'Bug',
  }
  for (const [property, value] of Object.entries(filters)) {
    await click('+ Add Filter')
    await choose(property)
    await choose(value)
    await page.keyboard.press('Escape')
    await isGone('.a-drop-down')
  }
  await isGone('::-p-text("+ Add Filter")')
  await lists('ENG-1')
  await click('Save')
  await page.waitForSelector('.linear-header h1 ::-p-text(Bugs)')
  await lists('ENG-1')
})

test('a search does not narrow the list under the editor, and is there again after it', async () => {
  await page.locator('.linear-header .linear-controls button').click()
  await page.waitForSelector('.linear-header input:focus')
  await page.keyboard.type('nothing like it')
  await sees('No results found')
  await page.locator('.linear-header h1 button').click()
  await lists('ENG-1')
  await page.locator('.linear-view-editor footer ::-p-text(Cancel)').click()
  await sees('No results found')
  await page.locator('.linear-header input').click()
  await page.keyboard.press('Escape')
  await lists('ENG-1')
})

test('pasted addresses become mentions, also one that Linear does not know', async () => {
  await page.locator('.linear-issue .issue-page-trigger').click()
  await page.waitForSelector('.clip-chip::-p-text(ENG-1)')
  await page.locator('.ProseMirror').click()
  await page.evaluate(
    text => {
      const clipboardData = new DataTransfer()
      clipboardData.setData('text/plain', text)
      document.activeElement!.dispatchEvent(
        new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }),
      )
    },
    `See ${child.url as string} and https://linear.app/acme/issue/ENG-99/gone `,
  )
  await page.waitForSelector('.linear-editor-component ::-p-text(Guard the reader)')
  await page.waitForSelector('.linear-editor-component ::-p-text(ENG-99 gone)')

  await page.keyboard.type(' /linear')
  await sees('Linear Issue')
  await page.keyboard.press('Enter')
  await page.waitForSelector('[placeholder="Search Linear Issues"]:focus')
  await page.keyboard.type('twice')
  await sees('ENG-4 Start twice as fast')
  await page.keyboard.press('Enter')
  await page.locator('.linear-editor-component ::-p-text(Start twice)').click()
  await page.waitForSelector('.linear-issue-view')
})

test('on the desktop, issues come page by page, and connecting again keeps teams and views', async () => {
  await browser.close()
  while (linear.issues.length < 502) linear.add({ priority: linear.issues.length % 5 })
  /** As the system's browser does: through the sign-in to the page that links back. */
  async function signIn(address: string): Promise<void> {
    const [link] = /velnor:\/\/[^"]+/.exec(await (await fetch(address)).text())!
    await startApplication({ profile: application!.profile, links: [link] })
  }
  const config = { baseUrl: backend.url, linearApiUrl: linear.url }
  application = await startApplication({ config, answers: { openAddress: address => void signIn(address) } })
  page = application.page
  await click('Get Started')
  await click('Open Existing Vault')
  await click('Continue')
  await logIn(page, await backend.register())
  await sees('Logged in as')
  await isGone('[role="dialog"]')
  await click('Continue')
  await sees('Connect apps to your knowledge base.')
  await click('Linear')
  await chooseTeams()
  await click('Continue')
  await page.locator('.app-navigation > button::-p-text(Linear)').click()
  await page.waitForSelector('::-p-text("500 Issues")', { timeout: 60_000 })

  Object.assign(linear, { accessToken: 'another', refreshToken: 'another' })
  linear.change(crash, { title: 'Changed while shut out', priority: 1, createdAt })
  await press('View options')
  await click('Reload')
  await click('Reconnect Linear')
  await sees('Changed while shut out')
  await isGone('.failure-notice')

  linear.issues.splice(linear.issues.indexOf(crash), 1)
  await page.locator('.linear-issue ::-p-text(Changed while shut out)').click()
  await sees('This issue is archived or deleted in Linear.')
  await page.keyboard.press('Escape')
  await isGone('::-p-text(Changed while shut out)')
})
