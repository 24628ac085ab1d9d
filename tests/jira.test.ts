import type { Editor } from '@tiptap/core'
import type { Browser, KeyInput, Page } from 'puppeteer-core'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { eventually } from './harness/eventually'
import { exposeServices } from './harness/exposeServices'
import { logIn } from './harness/logIn'
import { openFirstWebVault } from './harness/openFirstWebVault'
import { openPage } from './harness/openPage'
import { passIntegrationsStep } from './harness/passIntegrationsStep'
import { pressTogether } from './harness/pressTogether'
import { startApplication, type Application } from './harness/startApplication'
import { startBackend, type BackendProcess, type TestAccount } from './harness/startBackend'
import { startWebBrowser } from './harness/startWebBrowser'
import { TestKeyRing } from './harness/TestKeyRing'
import { JiraStandIn } from './standIns/JiraStandIn'
import type { StandInRequest } from './standIns/StandIn'

vi.setConfig({ testTimeout: 90_000 })

const jira = new JiraStandIn()
const hostile =
  '<img src="x" onerror="document.title=\'ran\'"><script>document.title="ran"</script><iframe></iframe><form></form>' +
  '<a href="javascript:document.title=\'ran\'">Click</a><style>body{display:none}</style>'
const link = { type: { inward: 'is blocked by', outward: 'blocks' }, outwardIssue: { key: 'MOON-2' } }
jira.add('MOON-1', {
  summary: 'Pack oxygen',
  assignee: 'ann',
  description: `<p>Enough for <b>eight</b> days.</p><img src="/rest/api/3/attachment/content/7"><video src="/rest/api/3/attachment/content/8"></video>${hostile}`,
  fields: { issuelinks: [link], attachment: [{ id: '7', filename: 'tank.png', mimeType: 'image/png' }] },
})
for (const text of ['First', 'Second', 'Third']) jira.comment('MOON-1', `<p>${text}</p>`)
jira.add('MOON-2', { summary: 'Fuel the lander', status: '3', assignee: 'bob', labels: ['risky'] })
jira.add('MOON-3', { summary: 'Sew the flag', status: '5' })

let backend: BackendProcess
let account: TestAccount
let browser: Browser
let application: Application | undefined
let keyRing: TestKeyRing
let page: Page

beforeAll(async () => {
  await jira.start()
  process.env['VELNOR_JIRA_API_URL'] = jira.url
  keyRing = await TestKeyRing.open()
  const settings = { ...jira.oauthSettings('JIRA'), VELNOR_ALLOW_PRIVATE_ADDRESSES: 'true' }
  ;[backend, browser] = await Promise.all([startBackend(settings), startWebBrowser()])
  account = await backend.register()
  page = await browser.newPage()
})
afterEach(() => {
  jira.fault = null
  expect(jira.violations.splice(0)).toEqual([])
})
afterAll(async () => {
  jira.stop()
  await Promise.all([application?.remove(), browser.close(), backend.remove(), keyRing.remove()])
})

const click = (text: string) => page.locator(`button::-p-text("${text}")`).click()
const sees = (text: string, within = '') =>
  page.waitForSelector(`${within} ::-p-text("${text}")`.trim(), { timeout: 60_000 })
const isGone = (selector: string) => page.waitForSelector(selector, { hidden: true })
const counts = (count: number) => sees(`${count} issues`, '.jira-page-header')
const openTab = () => page.locator('.app-navigation > button::-p-text(Jira)').click()
const refresh = () => page.locator('[aria-label="Refresh JIRA issues"]').click()
const hasThere = (fields: object) => eventually(() => expect(jira.issues.get('MOON-1')).toMatchObject(fields))
const showsPicture = (selector: string) =>
  page.waitForFunction(asked => document.querySelector<HTMLImageElement>(asked)?.naturalWidth === 96, {}, selector)

async function chooseProject(name: string): Promise<void> {
  await page.locator(`[aria-label="Jira projects"] ::-p-text(${name})`).click()
  await click('Save')
  await isGone('[aria-label="Jira projects"]')
}

async function pick(key: KeyInput, text: string): Promise<void> {
  await page.keyboard.press(key)
  await page.waitForSelector('.a-drop-down input:focus')
  await page.keyboard.type(`${text}\n`)
  await isGone('.a-drop-down')
}

test('somebody new connects on the web, and has the issues of the chosen project', async () => {
  await openFirstWebVault(page, backend, account)
  await click('Jira')
  await chooseProject('Moon landing')
  await passIntegrationsStep(page)
  await openTab()
  await counts(3)
  await showsPicture('img.issue-type')

  await page.locator('[aria-label="Filters"]').click()
  await click('labels')
  await click('priority')
  await page.keyboard.press('Escape')
  await isGone('.list-options')
})

test('an account that is connected again while another vault is open keeps its projects', async () => {
  await exposeServices(page)
  jira.sites.push({ id: 'other', url: 'https://other.example' })
  const projects = await page.evaluate(async accessToken => {
    const { jira, vault } = window.services.entities
    const vaultId = vault.active!.id
    await vault.createNewVault('Vault Switcher')
    const credentials = { accessToken, refreshToken: '', expiryDate: Date.now() + 3600_000 }
    await jira.createIntegration({ vaultId, credentials, redirect: true })
    return jira.getIntegrations().map(({ data }) => data?.projects?.map(({ key }) => key))
  }, jira.accessToken)
  expect(projects).toEqual([['MOON']])
  await counts(3)
  jira.sites.length = 0
})

test('keys alone change an issue over there, and what Jira refuses is taken back', async () => {
  await page.keyboard.press('ArrowDown')
  await sees('Pack oxygen', '.jira-issue.focused')
  await pick('s', 'Start')
  await hasThere({ status: '3' })
  await pick('l', 'risky')
  await hasThere({ labels: ['risky'] })
  await pick('a', 'Cleo')
  await hasThere({ assignee: 'cleo' })
  await page.keyboard.press('p')
  await sees('Medium', '.a-drop-down .highlighted')
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('Enter')
  await hasThere({ priority: '1' })
  expect(jira.requests.filter(({ path }) => path.endsWith('/transitions'))).toHaveLength(1)

  jira.refusesTransitions = true
  await pick('s', 'Done')
  await sees('A resolution is required.')
  await eventually(async () => {
    expect(await page.$$eval('.section-header .count', found => found.map(count => count.textContent))).toEqual([
      '2',
      '1',
    ])
  })
})

test('the panel shows all of an issue, and a hostile description runs nothing', async () => {
  await page.keyboard.press('Enter')
  await sees('Third', '.jira-panel')
  await sees('Fuel the lander', '.jira-panel')
  await showsPicture('.jira-html img')
  expect(await page.$('.jira-panel :is(script, iframe, form, style, [onerror], [href^="javascript"])')).toBeNull()
  expect(await page.title()).not.toBe('ran')
  await page.keyboard.press('Escape')
  await isGone('.jira-panel')

  await page.locator('.jira-issue.focused').click({ button: 'right' })
  await page.locator('[role="menuitem"]::-p-text(Assignee)').hover()
  await page.locator('[role="option"]::-p-text(Ann Archer)').click()
  await hasThere({ assignee: 'ann' })
})

test('a copied description brings its picture into a page, and no token into an address', async () => {
  await page.locator('.jira-issue ::-p-text(Pack oxygen)').click()
  await showsPicture('.jira-panel .jira-html img')
  await page.locator('.jira-panel video').click()
  await page.waitForSelector('.jira-panel video[src^="blob:"]')
  await page.$eval('.jira-panel .jira-html', text => getSelection()!.selectAllChildren(text))
  await pressTogether(page, 'Control', 'c')
  const addresses = await page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name))
  await page.keyboard.press('Escape')
  await isGone('.jira-panel')

  await page.evaluate(() => window.services.utils.page.newPage({ title: 'Copied' }))
  await openPage(page, 'Copied')
  await page.locator('.ProseMirror:not([data-title]) p').click()
  await pressTogether(page, 'Control', 'v')
  await showsPicture('.ProseMirror .image-box img')
  const storedText = () =>
    page.evaluate(() => window.services.entities.page.list().find(({ title }) => title === 'Copied')?.content)
  await eventually(async () => expect(await storedText()).toContain('<image-component'))
  const stored = await storedText()
  const token = await page.evaluate(() => window.services.cloudService.http.tokens.current())
  const seen = [...addresses, stored, await page.content()].join()
  for (const secret of [token!, jira.accessToken]) expect(seen).not.toContain(secret)
})

test('an issue gets its page, where a typed key and a pasted link become mentions', async () => {
  await isGone('.a-drop-down')
  // The sidebar's button must not keep Enter for itself.
  await openTab()
  await page.locator('.jira-issue::-p-text(Pack oxygen)').hover()
  await pressTogether(page, 'Shift', 'Enter')
  await sees('MOON-1', '.clip-chip')
  await page.locator('.ProseMirror:not([data-title]) p').click()
  await page.keyboard.type('After MOON-2 and MOON-99 comes ')
  await sees('Fuel the lander', '.mention-line')
  jira.add('MARS-5000', { summary: 'Find water', updated: 0 })
  await page.evaluate(address => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', address)
    document.activeElement!.dispatchEvent(
      new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }),
    )
  }, `${jira.url}/jira/software/c/projects/MARS/issues/MARS-5000`)
  await sees('Find water', '.mention-line')
  await page.keyboard.type(' /Jira')
  await sees('Jira Issue')
  await page.keyboard.press('Enter')
  await page.waitForSelector('.inline-search input:focus')
  await page.keyboard.type('flag\n')
  await sees('Sew the flag', '.mention-line')
  expect(await page.$$('.mention-line')).toHaveLength(3)

  await page.keyboard.press('Enter')
  await page.$eval('.ProseMirror:focus', element =>
    (element as HTMLElement & { editor: Editor }).editor.commands.insertContent({ type: 'jira-issue' }),
  )
  await page.locator('.inline-search input').click()
  await page.keyboard.type('lander\n')
  await sees('MOON-2', '.jira-issue-block')
})

test('an issue that was moved keeps its page, and one that was deleted leaves the list', async () => {
  jira.add('MOON-4', { summary: 'Take a picture', updated: Date.now() })
  jira.add('MOON-5', { summary: 'Send a postcard', updated: Date.now() })
  await openTab()
  await refresh()
  await page.locator('.jira-issue::-p-text(Take a picture)').hover()
  await pressTogether(page, 'Shift', 'Enter')
  await sees('MOON-4', '.clip-chip')
  jira.move('MOON-4', 'MARS-4')
  await page.locator('.clip-chip').click()
  await sees('MARS-4', '.jira-panel .key')
  await page.waitForSelector('.jira-panel [aria-label="Open page"]')
  await page.keyboard.press('Escape')

  jira.issues.delete('MOON-5')
  await openTab()
  await counts(4)
  await page.locator('.jira-issue ::-p-text(Send a postcard)').click()
  await sees('Jira has no such issue any more', '.jira-panel')
  await page.keyboard.press('Escape')
  await counts(3)
  jira.issues.delete('MARS-4')
})

test('the search is there again after going back and after a restart', async () => {
  const searches = () =>
    page.waitForFunction(() => document.querySelector<HTMLInputElement>('.list-search input')?.value === 'flag')
  await openTab()
  await page.locator('.jira-page-header [aria-label="Search issues"]').click()
  await page.waitForSelector('.list-search input:focus')
  await page.keyboard.type('flag')
  await sees('1 issue', '.jira-page-header')
  await page.locator('[role="tree"] ::-p-text(Pack oxygen)').click()
  await sees('MOON-1', '.clip-chip')
  await page.locator('[aria-label="Go back"]').click()
  await searches()
  await page.reload()
  await searches()
  await page.locator('.list-search [aria-label="Close"]').click()
  await sees('3 issues', '.jira-page-header')
})

test('mentions outlast that their project and their site are renamed', async () => {
  jira.siteUrl = 'https://moon.example.net'
  jira.renameProject('MOON', 'LUNA')
  for (const key of ['LUNA-2', 'LUNA-3']) jira.change(key, {})
  await openTab()
  await refresh()
  await sees('LUNA-2')
  await page.reload()
  await page.locator('[role="tree"] ::-p-text(Pack oxygen)').click()
  await sees('LUNA-2', '.mention-line')
  await eventually(async () => expect(await page.$$('.mention-line')).toHaveLength(3))
  Object.assign(jira, { siteUrl: '' })
  jira.renameProject('LUNA', 'MOON')
})

test('once an issue was changed in a dialog over a page, undo leaves the page alone until a click into it', async () => {
  const line = '.ProseMirror:not([data-title]) > p:last-of-type'
  const undo = () => pressTogether(page, 'Control', 'z')
  const ends = (words: string) =>
    eventually(async () => expect(await page.$eval(line, ({ textContent }) => textContent)).toBe(words))
  await page.locator(line).click()
  await page.keyboard.type('last words')
  await page.locator('.mention-line ::-p-text(Fuel the lander)').click()
  await page.locator('[role="dialog"] [data-property="priority"] button').click()
  await page.locator('[role="option"]::-p-text(Low)').click()
  await isGone('.a-drop-down')
  await page.keyboard.press('Escape')
  await isGone('[role="dialog"]')
  await undo()
  await ends('last words')
  await page.locator(line).click()
  await undo()
  await ends('')
})

test('beside a page, an issue is dragged below its text, and shows in its open panel', async () => {
  await page.locator('[role="tree"] ::-p-text(Pack oxygen)').click()
  await page.waitForSelector('.clip-chip')
  await page.keyboard.down('Alt')
  await openTab()
  await page.keyboard.up('Alt')
  await page.locator('.jira-issue ::-p-text(Sew the flag)').hover()
  await page.mouse.down()
  // In many small steps, as a hand moves: the browser may take no notice of a single one.
  const { x, y } = await (await page.$('.editor-footer'))!.clickablePoint()
  await page.mouse.move(x, y, { steps: 20 })
  await page.mouse.move(x + 1, y)
  await page.mouse.up()
  await eventually(async () => expect(await page.$$('.mention-line ::-p-text(Sew the flag)')).toHaveLength(2))

  await page.locator('[aria-label="Page info"]').click()
  await page.locator('.clip-chip').click()
  await sees('Second', '.entity-panel .jira-panel')
  expect(await page.$('[role="dialog"]')).toBeNull()
  await page.locator('.entity-panel [aria-label="Close"]').click()
  await isGone('.entity-panel')
})

test('on the desktop an account is connected, and a new order of its statuses is that of the list', async () => {
  await browser.close()
  application = await startApplication({ config: { baseUrl: backend.url, jiraApiUrl: jira.url } })
  page = application.page
  await click('Get Started')
  await click('Open Existing Vault')
  await click('Continue')
  await logIn(page, account)
  await sees(`Logged in as ${account.email}`)
  await isGone('[role="dialog"]')
  await click('Continue')
  await passIntegrationsStep(page)
  await page.waitForSelector('.app-navigation')
  await exposeServices(page)
  await page.evaluate(() => window.services.entities.jira.openSettings())
  await click('Connect Jira Cloud Account')
  await chooseProject('Moon landing')
  await sees('1 project connected')
  await sees('In Progress', '.jira-statuses')
  await page.focus('.jira-statuses li')
  await page.keyboard.press('ArrowDown')
  await sees('In Progress', '.jira-statuses li:first-child')
  await page.keyboard.press('Escape')
  await isGone('[role="dialog"]')
  await openTab()
  await counts(3)
  await showsPicture('img.issue-type')
  await page.keyboard.press('ArrowDown')
  await sees('Fuel the lander', '.jira-issue.focused')
  await pick('a', 'Cleo')
  await eventually(() => expect(jira.issues.get('MOON-2')?.assignee).toBe('cleo'))
})

test('an edit that Jira had not answered when the application ended does not pass for done', async () => {
  const isEdit = ({ path }: StandInRequest) => path.endsWith('/transitions')
  jira.requests.length = 0
  jira.fault = request => (isEdit(request) ? 'silence' : null)
  await page.locator('.jira-issue::-p-text(Fuel the lander)').hover()
  await pick('s', 'Done')
  await eventually(() => expect(jira.requests.some(isEdit)).toBe(true))
  await application!.quit()
  jira.fault = null
  await application!.start()
  page = application!.page
  await sees('could not be changed')
  await counts(3)
})

test('the types of issues have their pictures after a start with a token that has run out', async () => {
  await application!.quit()
  jira.accessToken = 'not handed out'
  await application!.start()
  page = application!.page
  await showsPicture('img.issue-type')
})

test('thousands of issues arrive whole though the load is killed', async () => {
  for (let number = 1; number <= 3000; number++) jira.add(`MARS-${number}`, { assignee: number % 3 ? 'bob' : null })
  const isLate = ({ query }: StandInRequest) => Number(query.get('nextPageToken') ?? Infinity) < 1500
  jira.requests.length = 0
  jira.fault = request => (isLate(request) ? 'silence' : null)
  await exposeServices(page)
  await page.evaluate(() => window.services.entities.jira.openSettings())
  await page.locator('[aria-label="Integration settings"]').click()
  await chooseProject('Mars rover')
  await vi.waitUntil(() => jira.requests.some(isLate), { timeout: 60_000 })

  await application!.kill()
  jira.fault = null
  jira.requests.length = 0
  await application!.start()
  page = application!.page
  await page.locator('.jira-page-header .project:enabled').click()
  await click('Mars rover')
  await counts(3000)
  await isGone('.jira-page-header .sign')
  expect(jira.requests.some(({ query }) => query.get('jql')?.includes('key<MARS-'))).toBe(true)
}, 150_000)

test('a change during a run arrives with the next, as news', async () => {
  // The changes have been read by then.
  jira.fault = ({ query }) => {
    if (query.get('fields') !== 'id' || !query.get('jql')?.includes('MARS')) return null
    jira.change('MARS-3000', { summary: 'Changed meanwhile', assignee: 'ann' })
    return (jira.fault = null)
  }
  await refresh()
  await eventually(() => expect(jira.fault).toBeNull())
  await eventually(async () => {
    await refresh()
    expect(await page.$('.jira-issue ::-p-text(Changed meanwhile)')).not.toBeNull()
  })
  await sees('1 issue has new activity')
  await click('Dismiss')
  await isGone('.jira-tab .banner')
})

test('eleven requests with a spent token cause one refresh, and a refused refresh asks for the account again', async () => {
  await exposeServices(page)
  const fetchEleven = () =>
    page.evaluate(async () => {
      const { jira: service } = window.services.entities
      const asked = Array.from({ length: 11 }, (_, index) =>
        service.fetchIssue(service.getProjectByKey('MARS'), `MARS-${index + 1}`, false),
      )
      return (await Promise.all(asked)).filter(Boolean).length
    })
  jira.refreshes = 0
  jira.accessToken = 'not handed out'
  expect(await fetchEleven()).toBe(11)
  expect(jira.refreshes).toBe(1)
  const fetchAttachment = () =>
    page.evaluate(() => {
      const { entities, serviceRegistry } = window.services
      const integration = entities.jira.getIntegration()!
      const asked = { integration, attachmentId: '7' }
      return serviceRegistry.invoke('cloudService', 'jira integration get attachment', asked)
    })
  // The new token reaches the window a moment after the answers.
  await eventually(async () => expect(await fetchAttachment()).toMatch(/^data:image\/svg\+xml;base64,PHN2Z/))

  jira.accessToken = jira.refreshToken = 'revoked'
  expect(await fetchEleven()).toBe(0)
  await page.waitForSelector('.app-navigation .warning')
  await openTab()
  await sees('Reconnect Jira Cloud Account')
})
