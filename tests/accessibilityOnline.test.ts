import type { Browser, Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { exposeServices } from './harness/exposeServices'
import { findSeriousFaults } from './harness/findSeriousFaults'
import { submitEmailForm } from './harness/logIn'
import { Phone } from './harness/Phone'
import { startBackend, type BackendProcess, type TestAccount } from './harness/startBackend'
import { startWebBrowser } from './harness/startWebBrowser'
import { GithubStandIn } from './standIns/GithubStandIn'
import { JiraStandIn } from './standIns/JiraStandIn'
import { LinearStandIn } from './standIns/linear/LinearStandIn'

vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 })

const github = new GithubStandIn()
const jira = new JiraStandIn()
const linear = new LinearStandIn()
const labels = [{ id: 1, name: 'speed', color: '0e8a16' }]
github.add({ title: 'Start twice as fast', isPull: true, labels, body_html: '<p>Loads <a href="/x">less</a>.</p>' })
jira.add('MOON-1', { summary: 'Pack oxygen', assignee: 'ann', labels: ['risky'] })
jira.comment('MOON-1', '<p>First</p>')
linear.add({ title: 'Crash on an empty folder', priority: 1, labels: linear.labels.slice(0, 2) })

let backend: BackendProcess
let account: TestAccount
let browser: Browser
let page: Page
let phone: Phone

beforeAll(async () => {
  await Promise.all([github.start(), jira.start(), linear.start()])
  const settings = {
    ...github.oauthSettings('GITHUB'),
    ...jira.oauthSettings('JIRA'),
    ...linear.oauthSettings('LINEAR'),
    VELNOR_GITHUB_API_URL: github.url,
    VELNOR_JIRA_API_URL: jira.url,
    VELNOR_LINEAR_API_URL: linear.url,
    VELNOR_ALLOW_PRIVATE_ADDRESSES: 'true',
  }
  ;[backend, browser] = await Promise.all([startBackend(settings), startWebBrowser()])
  account = await backend.register()
  page = await browser.newPage()
})
afterAll(async () => {
  for (const service of [github, jira, linear]) service.stop()
  await Promise.all([browser.close(), backend.remove()])
})

const click = (text: string) => page.locator(`button::-p-text("${text}")`).click()
const isGone = (selector: string) => page.waitForSelector(selector, { hidden: true })
const choose = (text: string) => page.locator(`[role="dialog"] label::-p-text("${text}")`).click()

async function closeDialog(): Promise<void> {
  await page.keyboard.press('Escape')
  await isGone('[role="dialog"]')
}

async function openTracker(name: string): Promise<void> {
  await page.locator(`.app-navigation > button::-p-text(${name})`).click()
  await page.waitForSelector('[role="treegrid"] [aria-level="2"]')
  await page.keyboard.press('Escape')
  await page.focus('[role="treegrid"]')
  await page.keyboard.press('ArrowDown')
}

const settings = [
  'myAccount',
  'keybinds',
  'overview',
  'calendars',
  'notifications',
  'labels',
  'templates',
  'assistant',
  'sidebar',
]
const trackers = ['jira-integration', 'linear-integration', 'github-integration']

test.for([
  { name: 'signing in', show: () => page.goto(backend.url), shown: '::-p-text(Continue with Email)' },
  { name: 'the form to sign in', show: () => click('Continue with Email'), shown: '[placeholder="Email"]' },
  {
    name: 'naming a vault',
    show: () => submitEmailForm(page, account.email, account.password),
    shown: '[aria-label="Vault Name"]',
  },
  {
    name: 'setting a vault up',
    async show() {
      await page.locator('[aria-label="Vault Name"]').fill('Notes')
      await page.keyboard.press('Enter')
    },
    shown: '::-p-text(Skip for now)',
  },
  { name: 'connecting services', show: () => click('Skip for now'), shown: '::-p-text(Connect apps)' },
  {
    name: 'choosing repositories',
    async show() {
      await click('Github')
      await click('Sign in with GitHub')
      await click('acme')
    },
    shown: '.repository-picker label',
  },
  {
    name: 'choosing projects',
    async show() {
      await choose('app')
      await click('Save')
      await isGone('[role="dialog"]')
      await click('Jira')
    },
    shown: '[role="dialog"] ::-p-text(Moon landing)',
  },
  {
    name: 'choosing teams',
    async show() {
      await choose('Moon landing')
      await click('Save')
      await isGone('[role="dialog"]')
      await click('Linear')
    },
    shown: '[role="dialog"] ::-p-text(Engineering)',
  },
  {
    name: 'what is connected',
    async show() {
      await choose('Engineering')
      await click('Save')
    },
    shown: '::-p-text(Connect apps)',
  },
  {
    name: "GitHub's list",
    async show() {
      await isGone('[role="dialog"]')
      await click('Continue')
      await openTracker('Github')
    },
    shown: '[role="row"][aria-selected="true"]',
  },
  { name: 'a pull request', show: () => page.keyboard.press('Enter'), shown: '.github-item .timeline-entry' },
  {
    name: "Jira's list",
    async show() {
      await closeDialog()
      await openTracker('Jira')
    },
    shown: '[role="row"][aria-selected="true"]',
  },
  { name: 'an issue of Jira', show: () => page.keyboard.press('Enter'), shown: '.jira-panel ::-p-text(First)' },
  {
    name: "Linear's list",
    async show() {
      await closeDialog()
      await openTracker('Linear')
    },
    shown: '[role="row"][aria-selected="true"]',
  },
  { name: 'an issue of Linear', show: () => page.keyboard.press('Enter'), shown: '.linear-issue-view' },
  {
    name: "the editor of Linear's views",
    async show() {
      await closeDialog()
      await page.locator('[aria-label="New Filter"]').click()
    },
    shown: '.linear-view-editor',
  },
  ...[...settings, ...trackers].map(tab => ({
    name: `the settings: ${tab}`,
    async show() {
      await exposeServices(page)
      await page.evaluate(asked => window.services.utils.navigation.openSettings(asked), tab)
    },
    shown: '.settings-modal-body > *',
  })),
])('$name: no serious fault', async ({ show, shown }) => {
  await show()
  await page.waitForSelector(shown)
  expect(await findSeriousFaults(page)).toEqual([])
})

test.for([
  {
    name: 'signing in',
    async show() {
      phone = await Phone.open(browser, 'android', backend.url)
    },
    shown: '::-p-text(Continue with Email)',
  },
  {
    name: 'My Day',
    async show() {
      await phone.tap('Continue with Email')
      await submitEmailForm(phone.page, account.email, account.password)
    },
    shown: '.bottom-bar',
  },
  { name: 'what can be made', show: () => phone.tap('Add'), shown: '#add-menu' },
  { name: 'a new page', show: () => phone.tap('New Page'), shown: 'textarea:focus' },
  { name: 'the pages', show: () => phone.tapAll('Back', 'Pages'), shown: '::-p-text(All Notes)' },
  { name: 'the search', show: () => phone.tap('Search'), shown: '[aria-label="Search velnor"]' },
  {
    name: 'a list',
    async show() {
      await phone.page.evaluate(() => history.back())
      await phone.page.waitForSelector('.pane-sheet', { hidden: true })
      await phone.tap('All Notes')
    },
    shown: '::-p-text(Next Steps)',
  },
  {
    name: 'the menu of a page',
    show: () => phone.tap('🚀', { hold: true }),
    shown: '.pane-sheet ::-p-text(Duplicate)',
  },
  {
    name: 'a page',
    async show() {
      await phone.page.evaluate(() => history.back())
      await phone.page.waitForSelector('.pane-sheet', { hidden: true })
      await phone.tap('🚀')
    },
    shown: '.ProseMirror li',
  },
  { name: 'the vaults', show: () => phone.tapAll('Pages', 'Vaults'), shown: '::-p-text(Log Out)' },
  { name: 'the settings', show: () => phone.tap('Settings'), shown: '::-p-text(Preferences)' },
  { name: 'the preferences', show: () => phone.tap('Preferences'), shown: '::-p-text(Time Format)' },
])('$name on the phone: no serious fault', async ({ show, shown }) => {
  await show()
  await phone.page.waitForSelector(shown)
  expect(await findSeriousFaults(phone.page, ['DARK'])).toEqual([])
})
