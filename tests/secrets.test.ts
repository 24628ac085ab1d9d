import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { eventually } from './harness/eventually'
import { exposeServices } from './harness/exposeServices'
import { findFiles } from './harness/findFiles'
import { logIn } from './harness/logIn'
import { openPage } from './harness/openPage'
import { passIntegrationsStep } from './harness/passIntegrationsStep'
import { pressTogether } from './harness/pressTogether'
import { startApplication, type Application } from './harness/startApplication'
import { startBackend, type BackendProcess, type TestAccount } from './harness/startBackend'
import { TestKeyRing } from './harness/TestKeyRing'
import { GithubStandIn } from './standIns/GithubStandIn'
import { GoogleCalendarStandIn } from './standIns/GoogleCalendarStandIn'
import { JiraStandIn } from './standIns/JiraStandIn'
import { LinearStandIn } from './standIns/linear/LinearStandIn'

vi.setConfig({ testTimeout: 240_000 })

/** It stands in every secret. */
const WORD = 'zanzibar'
const [github, jira, linear, google] = [
  new GithubStandIn(),
  new JiraStandIn(),
  new LinearStandIn(),
  new GoogleCalendarStandIn(),
]
const services = { github, jira, linear, google }
github.add({ title: 'Crash on an empty folder' })
jira.add('MOON-1', { summary: 'Pack oxygen' })

let backend: BackendProcess
let application: Application
let outside: string
let keyRing: TestKeyRing
const seen: string[] = []

beforeAll(async () => {
  for (const [name, service] of Object.entries(services)) {
    await service.start()
    Object.assign(service, { accessToken: `${WORD}-${name}`, refreshToken: `${WORD}-${name}-refresh` })
  }
  outside = await mkdtemp(join(tmpdir(), 'velnor-outside-'))
  keyRing = await TestKeyRing.open()
  backend = await startBackend({
    ...google.oauthSettings('GOOGLE'),
    VELNOR_GOOGLE_CALENDAR_API_URL: google.url,
    VELNOR_SECRET: `${WORD}-backend`,
    VELNOR_CHAT_KEY: `${WORD}-chat`,
    VELNOR_SMTP_URL: `smtp://ann:${WORD}-mail@127.0.0.1:1`,
    VELNOR_GITHUB_API_URL: github.url,
    VELNOR_JIRA_API_URL: jira.url,
    VELNOR_LINEAR_API_URL: linear.url,
    VELNOR_ALLOW_PRIVATE_ADDRESSES: 'true',
  })
  application = await startApplication({
    config: { baseUrl: backend.url, githubApiUrl: github.url, jiraApiUrl: jira.url, linearApiUrl: linear.url },
    answers: { saveFile: ({ fileName }) => Promise.resolve(join(outside, fileName)) },
  })
})
afterAll(async () => {
  for (const service of Object.values(services)) service.stop()
  await Promise.all([application.remove(), backend.remove(), keyRing.remove(), rm(outside, { recursive: true })])
})

/** The backend keeps its token. */
async function connectCalendar({ http }: TestAccount): Promise<void> {
  const id = crypto.randomUUID()
  await http.request('POST', '/api/v1/vaults', { body: { id, name: 'Calendars' } })
  const { data } = await http.request<{ ticket: string }>('POST', '/api/v1/integrations/ticket')
  const root = `/api/v1/${id}/integrations/google_calendar`
  const answer = await fetch(`${backend.url}${root}/authorize?token=${data!.ticket}&fe_base_url=https://a.example`)
  const [, link = ''] = /href="velnor:\/\/([^"]+)/.exec(await answer.text()) ?? []
  const connected = await http.request('POST', `${root}/connect`, { body: { ticket: atob(link).split('&')[1] } })
  expect(connected.status).toBe(200)
}

test('no secret is in a file, a page, an address or a log, whatever fails', async () => {
  const { page } = application
  page.on('console', message => seen.push(message.text()))
  const click = (text: string) => page.locator(`button::-p-text("${text}")`).click()
  const sees = (text: string) => page.waitForSelector(`::-p-text("${text}")`)
  const account = await backend.register(undefined, `${WORD} password`)

  await click('Get Started')
  await click('Open Existing Vault')
  await click('Continue')
  await logIn(page, account)
  await page.waitForSelector('[role="dialog"]', { hidden: true })
  await click('Continue')
  await passIntegrationsStep(page)
  await page.locator('[aria-label="My account"]').click()
  await click('Enable Encryption')
  await page.locator('[placeholder="Passphrase"]').fill(`${WORD} passphrase`)
  await page.locator('[placeholder="Repeat passphrase"]').fill(`${WORD} passphrase`)
  await page.keyboard.press('Enter')
  await click('Create Recovery Key')
  await sees('Recovery keys saved')
  await page.keyboard.press('Escape')

  await exposeServices(page)
  await page.evaluate(
    async filepath => {
      const { page, vault } = window.services.entities
      await vault.createVaultFolder(filepath)
      await vault.saveToStore({ id: vault.active!.id, filepath })
      vault.syncToDisk(vault.active!.id)
      await page.create({ title: 'Plan', content: '<p>Samarkand</p>' })
    },
    join(application.folder, 'Notes'),
  )
  const connect = (tokens: Record<string, string>) =>
    page.evaluate(async tokens => {
      const { entities, workers } = window.services
      const vaultId = entities.vault.active!.id
      const grant = (name: string) => ({
        accessToken: tokens[name]!,
        refreshToken: `${tokens[name]}-refresh`,
        expiryDate: Date.now() + 3600_000,
      })
      await entities.github.createIntegration({ vaultId, accessToken: tokens['github']! })
      await entities.jira.createIntegration({ vaultId, credentials: grant('jira') })
      await entities.linear.createIntegration({ vaultId, credentials: grant('linear') } as never)
      workers.integrations.emit('integrations manual run', { vaultId })
      return [entities.github, entities.jira, entities.linear].map(service => Boolean(service.getIntegration()))
    }, tokens)
  const tokens = Object.fromEntries(Object.entries(services).map(([name, { accessToken }]) => [name, accessToken]))
  expect(await connect(tokens)).toEqual([true, true, true])
  await connectCalendar(account)
  const session = await page.evaluate(() => window.services.cloudService.http.tokens.current())

  for (const fault of [500, 401, 'cut'] as const) {
    for (const service of Object.values(services)) service.fault = fault
    await connect(tokens)
  }
  const asked = [`vaults?token=${WORD}`, `nothing/${WORD}`, `${WORD}/documents`, `auth/refresh?a=${WORD}`]
  for (const path of asked) {
    for (const body of [undefined, `{"refreshToken":"${WORD}"}`, `{"${WORD}`]) {
      const headers = { Authorization: `Bearer ${WORD}`, ...(body && { 'Content-Type': 'application/json' }) }
      await fetch(`${backend.url}/api/v1/${path}`, { method: body ? 'POST' : 'GET', headers, body })
    }
  }
  await backend.auth.resetPassword(account.email)
  seen.push(backend.output())
  await backend.kill()
  await connect(tokens)
  seen.push(application.output)
  await backend.start()

  seen.push(await page.content(), page.url())
  seen.push(...(await page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name))))
  await application.quit()
  await backend.kill()
  seen.push(backend.output())
  const secrets = [WORD, session!, account.credentials.accessToken, account.credentials.refreshToken]
  for (const secret of secrets) expect(seen.filter(text => text.includes(secret))).toEqual([])
  const folders = [application.profile, application.folder, backend.data]
  // What is no secret is found.
  for (const [at, text] of [account.email, 'Samarkand', account.email].entries())
    expect(await findFiles(folders[at]!, [text])).not.toEqual([])
  await eventually(async () =>
    expect((await Promise.all(folders.map(folder => findFiles(folder, secrets)))).flat()).toEqual([]),
  )
})

test('a page whose pictures have tokens in their addresses gives them to nobody, however it leaves', async () => {
  await backend.start()
  await application.start()
  const { page } = application
  await exposeServices(page)
  await page.waitForFunction(() => window.services.entities.page.list().some(({ title }) => title === 'Plan'))
  const link = await page.evaluate(
    async (baseUrl, word) => {
      const { entities } = window.services
      const addresses = [
        `${baseUrl}/api/v1/${entities.vault.active!.id}/images/a?token=${word}`,
        `https://api.atlassian.com/ex/jira/a/rest/api/3/attachment/content/7?token=${word}`,
      ]
      const forms = addresses.map(src => `<img src="${src}"><ul><li><p>![Samarkand](${src})</p></li></ul>`)
      const sharingUuid = crypto.randomUUID()
      await entities.page.create({ title: 'Older', content: `<p>Samarkand</p>${forms.join('')}`, sharingUuid })
      return `/api/sharing/documents/${sharingUuid}`
    },
    backend.url,
    WORD,
  )
  const left: Record<string, string> = {}
  await openPage(page, 'Older')
  await page.waitForSelector('.ProseMirror ::-p-text(Samarkand)')
  left['shown'] = await page.content()
  left['printed'] = Buffer.from(await page.pdf()).toString('latin1')

  await page.evaluate(() => {
    addEventListener('copy', ({ clipboardData: data }) => {
      document.title = JSON.stringify(data!.types.map(type => data!.getData(type)))
    })
  })
  await page.locator('.ProseMirror ::-p-text(Samarkand)').click()
  for (const _ of [1, 2, 3]) await pressTogether(page, 'Control', 'a')
  await pressTogether(page, 'Control', 'c')
  left['copied'] = await eventually(async () => {
    const copied = await page.title()
    expect(copied).toContain('Samarkand')
    return copied
  })

  await page.evaluate(() => {
    const { entities, utils } = window.services
    return utils.page.exportMarkdown(entities.page.list().find(({ title }) => title === 'Older'))
  })
  left['exported'] = await eventually(() => readFile(join(outside, 'Older.md'), 'utf8'))
  left['published'] = await eventually(async () => {
    const answer = await fetch(backend.url + link)
    expect(answer.status).toBe(200)
    return answer.text()
  })
  for (const way of ['shown', 'copied', 'exported', 'published']) expect(left[way]).toContain('Samarkand')
  expect(Object.keys(left).filter(way => left[way]!.includes(WORD))).toEqual([])
})
