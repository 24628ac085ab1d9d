import type { Browser, Page } from 'puppeteer-core'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { eventually } from './harness/eventually'
import { exposeServices } from './harness/exposeServices'
import { logIn } from './harness/logIn'
import { openFirstWebVault } from './harness/openFirstWebVault'
import { openPage } from './harness/openPage'
import { startApplication, type Application } from './harness/startApplication'
import { startBackend, type BackendProcess, type TestAccount } from './harness/startBackend'
import { startWebBrowser } from './harness/startWebBrowser'
import { GithubStandIn } from './standIns/GithubStandIn'

vi.setConfig({ testTimeout: 300_000, hookTimeout: 120_000 })
/** For one step. On a busy machine, thousands of items take a minute to come or go. */
const PATIENCE = 120_000

const github = new GithubStandIn()
const labels = [{ id: 1, name: 'speed', color: '0e8a16' }]
const issue = github.add({ title: 'Crash on an empty folder', labels, body_html: '<p>It <b>breaks</b>.</p>' })
const pull = github.add({
  title: 'Start twice as fast',
  isPull: true,
  labels,
  body_html: '<p>Loads less.</p><iframe></iframe>',
})
github.add({ title: 'An old wish', state: 'closed' })

let backend: BackendProcess
let account: TestAccount
let browser: Browser
let application: Application | undefined
let page: Page

beforeAll(async () => {
  await github.start()
  const settings = {
    ...github.oauthSettings('GITHUB'),
    VELNOR_GITHUB_API_URL: github.url,
    VELNOR_ALLOW_PRIVATE_ADDRESSES: 'true',
  }
  ;[backend, browser] = await Promise.all([startBackend(settings), startWebBrowser()])
  account = await backend.register()
  page = await browser.newPage()
  page.setDefaultTimeout(PATIENCE)
})
afterEach(() => {
  github.fault = null
  github.login = 'octo'
  expect(github.violations.splice(0)).toEqual([])
})
afterAll(async () => {
  github.stop()
  await Promise.all([application?.remove(), browser.close(), backend.remove()])
})

const click = (text: string) => page.locator(`button::-p-text("${text}")`).click()
const openItem = (title: string) => page.locator(`.github-row ::-p-text("${title}")`).click()
const press = (label: string) => page.locator(`button[aria-label="${label}"]`).click()
const sees = (text: string) => page.waitForSelector(`::-p-text("${text}")`)
const isGone = (selector: string) => page.waitForSelector(selector, { hidden: true })
const counts = (count: number) => page.waitForSelector(`.github-page-header .count::-p-text("${count}")`)
const listRequests = () => github.requests.filter(({ path }) => path.endsWith('/issues'))
const openTab = () => page.locator('.app-navigation > button::-p-text(Github)').click()

async function chooseRepository(owner = 'acme'): Promise<void> {
  await sees('Other Repositories')
  await click(owner)
  await page.locator('.repository-picker label').click()
  await click('Save')
  await isGone('.repository-selector')
}

async function paste(text: string): Promise<void> {
  await page.evaluate(pasted => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', pasted)
    document.activeElement!.dispatchEvent(
      new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }),
    )
  }, text)
}

test('somebody new signs in at GitHub on the web, and has the items of the chosen repository', async () => {
  await openFirstWebVault(page, backend, account)
  await sees('Connect apps to your knowledge base.')
  await click('Github')
  await click('Sign in with GitHub')
  await chooseRepository()
  await sees('Connected')
  await click('Continue')
  await openTab()
  await counts(3)
  await sees('Review requested')
  expect(await page.$('.github-banner')).toBeNull()

  await click('To Review')
  await counts(1)
  await page.locator('.filter::-p-text(All)').click()
})

test('for keys the list is one stop, where the arrows choose what Enter opens', async () => {
  const holds = (selector: string) => page.waitForSelector(`${selector}:focus`)
  await page.focus('.github-page-header .filter:last-child')
  await page.keyboard.press('Tab')
  await holds('[role="treegrid"]')
  await page.keyboard.press('ArrowDown')
  const told = await page.$eval('[role="treegrid"]', list => {
    return document.getElementById(list.getAttribute('aria-activedescendant')!)!.innerText
  })
  await page.keyboard.press('Enter')
  await page.waitForSelector('.github-item')
  expect(told).toContain(await page.$eval('.github-item h1, .github-item h2', title => title.innerText))
  await page.keyboard.press('Escape')
  await holds('[role="treegrid"]')
  await page.keyboard.press('Tab')
  expect(await page.$('[role="treegrid"] :focus')).toBeNull()
})

test('a pull request shows its checks and activity, and a comment stays typed until it is posted', async () => {
  await openItem(pull.title)
  await sees('approved these changes')
  await click('1 failed, 1 pending, 1 successful')
  await sees('coverage')
  expect(await page.$('.github-item iframe')).toBeNull()

  github.fault = ({ method }) => (method === 'POST' ? 500 : null)
  await page.locator('[placeholder="Leave a comment"]').fill('Ship it')
  await click('Comment')
  await sees('GitHub answered 500')
  expect(github.requests.filter(({ method }) => method === 'POST')).toHaveLength(1)
  github.fault = null
  await click('Comment')
  await page.waitForSelector('.timeline-entry::-p-text(Ship it)')
  expect(pull.comments).toHaveLength(1)
})

test('it becomes a page, in which pasted addresses become mentions, and links keep their names', async () => {
  await page.locator('.github-item .github-clip-button').click()
  await page.waitForSelector('.clip-chip::-p-text(#2)')
  await page.locator('#editor-wrapper .ProseMirror:has(p)').click()
  await paste(
    'See https://github.com/acme/app/issues/1, https://elsewhere.example/a/b/issues/1 and https://github.com/acme/app/issues/99 ([why](https://github.com/acme/app/issues/1), “https://github.com/acme/app/issues/1”). More:',
  )
  await page.waitForSelector('.ProseMirror a[href$="issues/1"]::-p-text(why)')
  await page.waitForSelector('.ProseMirror a::-p-text(app/issues/1)')
  await page.locator(`.mention-line::-p-text("${issue.title}")`).hover()
  await page.waitForSelector('.mention-card::-p-text(speed)')
  // Another account may see what this one does not find, so that stays a mention as well.
  await page.waitForSelector('.github-editor-component .address:not(:has(svg))::-p-text(issues/99)')

  await page.mouse.move(0, 0)
  await page.keyboard.type(' /github')
  await page.keyboard.press('Enter')
  await page.locator('[placeholder="Search Github Issues and PRs"]').fill('wish')
  await page.locator('[role="option"]::-p-text(An old wish)').click()
  const wish = await page.waitForSelector('.mention-line::-p-text(An old wish)')
  expect(await wish!.evaluate(mention => mention.closest('p')!.innerText)).toMatch(/More: .*An old wish/s)

  await click(' Links')
  await page.locator('.links-dropdown ::-p-text(An old wish)').click()
  await page.waitForSelector('.github-issue-modal ::-p-text(An old wish)')
  await page.keyboard.press('Escape')
  await isGone('.github-issue-modal')
})

test('an item that another page is about is clipped only after a question, and the search finds items', async () => {
  await page.locator('[role="tree"] ::-p-text(Next Steps)').click({ button: 'right' })
  await click('Add Clip')
  await page.locator('[role="listbox"] ::-p-text(Github)').click()
  await page.locator('[placeholder="Github URL"]').fill('https://github.com/acme/app/pull/2/files')
  // The button rests whenever the typed address is looked up.
  await eventually(async () => {
    await page.$$eval('.entity-clip-content button::-p-text(Add Clip)', ([button]) => (button as HTMLElement)?.click())
    expect(await page.$('::-p-text("Page and Issue already linked.")')).not.toBeNull()
  })
  await click('Replace')
  await isGone('.clip-chip')

  await page.locator('.tab-info').click()
  await page.locator('[placeholder="Where would you like to go?"]').fill('crash empty')
  await page.locator('[role="option"]::-p-text(folder)').click()
  await page.waitForSelector('.github-issue-modal ::-p-text(breaks)')
  await page.keyboard.press('Escape')
})

test('a comment of somebody else is news after the next run, until it has been seen', async () => {
  await openTab()
  github.comment(issue, 'Here too')
  await press('Refresh')
  await sees('1 new update')
  const [since = ''] = listRequests().flatMap(({ query }) => query.get('since') ?? [])
  expect(Date.parse(since)).toBeGreaterThan(Date.now() - 10 * 60_000)
  await openItem(issue.title)
  await sees('Here too')
  await page.keyboard.press('Escape')
  await isGone('.github-banner')
})

test('an issue that is opened says what GitHub says now', async () => {
  for (const [event, status, told] of [
    ['closed', 'closed', 'closed this'],
    ['reopened', 'open', 'reopened this'],
  ] as const) {
    github.changeState(issue, event)
    await openItem(issue.title)
    await page.waitForSelector(`.github-item .github-status::-p-text(${status})`)
    await page.waitForSelector(`.timeline-entry:last-child::-p-text(${told})`)
    await page.keyboard.press('Escape')
    await isGone('.github-issue-modal')
  }
})

test('a rate limit and a refused token show as what they are, and nothing is lost', async () => {
  github.fault = 403
  await press('Refresh')
  await sees("GitHub's rate limit is reached")
  github.fault = null
  await isGone('.failure-notice')

  github.accessToken = 'another-token'
  await press('Refresh')
  await sees('The account must be connected again.')
  await counts(3)
  await click('Reconnect GitHub')
  await click('Personal Access Token')
  await page.locator('[type="password"]').fill(' another-token ')
  await page.keyboard.press('Enter')
  await isGone('.failure-notice')
  await counts(3)
})

test('mentions stay when somebody else is connected, for whom their repository does not exist', async () => {
  await exposeServices(page)
  const read = () =>
    page.evaluate(() => {
      const { title, content } = window.services.entities.page.list().find(each => each.content?.includes('issues/1'))!
      return { title, content }
    })
  const stored = await read()
  github.login = 'hubot'
  await page.evaluate(accessToken => {
    const { github: service, vault } = window.services.entities
    return service.createIntegration({ accessToken, vaultId: vault.active!.id })
  }, github.accessToken)
  await chooseRepository('Other Repositories')
  await openPage(page, stored.title)
  await page.waitForSelector('.github-editor-component .address:not(:has(svg))::-p-text(issues/1)')
  expect(await read()).toEqual(stored)
})

test('an Enterprise server is another account, and is paged through the backend', async () => {
  while (github.items.length < 150) github.add()
  await page.locator('.app-navigation > button::-p-text(Github)').click({ button: 'right' })
  await click('Github Settings')
  await press('Remove account')
  await page.locator('.confirm-dialog button::-p-text(Remove)').click()
  await click('Connect GitHub')
  await click('GitHub Enterprise')
  await page.locator('[placeholder^="https://github"]').fill(`${github.url}/ `)
  await page.locator('[type="password"]').fill(github.accessToken)
  github.requests.length = 0
  await page.keyboard.press('Enter')
  await chooseRepository()
  await page.keyboard.press('Escape')
  await openTab()
  await counts(150)
  expect(github.requests.filter(({ headers }) => headers.origin)).toEqual([])
  await page.close()
})

test('on the desktop, a link that nobody asked for connects nothing', async () => {
  account = await backend.register()
  application = await startApplication({ config: { baseUrl: backend.url, githubApiUrl: github.url } })
  page = application.page
  page.setDefaultTimeout(PATIENCE)
  await click('Get Started')
  await click('Open Existing Vault')
  await click('Continue')
  await logIn(page, account)
  await sees(`Logged in as ${account.email}`)
  await isGone('[role="dialog"]')
  await click('Continue')
  await sees('Connect apps to your knowledge base.')

  let vaultId = ''
  await eventually(async () => {
    const { data } = await account.http.request<{ id: string }[]>('GET', '/api/v1/vaults')
    vaultId = data![0]!.id
  })
  github.requests.length = 0
  const link = `velnor://${btoa(`integration-add:github&${github.accessToken}&forged_${vaultId}`)}`
  const second = await startApplication({ profile: application.profile, links: [link] })
  await second.ended
  await sees('Connect a Github account?')
  await click('Cancel')
  await isGone('[role="dialog"]')
  expect(github.requests).toEqual([])
})

test('thousands of items arrive whole though the load is killed, and leave with their repository', async () => {
  while (github.items.length < 5000) github.add({ isPull: github.items.length % 100 === 0 })
  github.fault = ({ query }) => (Number(query.get('after')) >= 2500 ? 'silence' : null)
  await click('Github')
  await click('Sign in with GitHub')
  await chooseRepository()
  await click('Continue')
  await openTab()
  await counts(2500)

  await application!.kill()
  github.fault = null
  github.requests.length = 0
  await application!.start()
  page = application!.page
  page.setDefaultTimeout(PATIENCE)
  // Without a key ring the session does not outlive the start, and GitHub does not need it.
  await page.waitForSelector('.app-navigation')
  await counts(5000)
  // The other half, the page that was cut off, and the closed ones.
  expect(listRequests().length).toBeLessThanOrEqual(27)
  expect((await page.$$('.github-row')).length).toBeLessThan(80)

  await exposeServices(page)
  await page.evaluate(() => window.services.entities.github.setSyncedRepositories(['github_Repository/octo/notes']))
  await sees('GitHub gives no access to octo/notes.')
  await page.waitForFunction(() => !document.querySelector('.github-row'))
})
