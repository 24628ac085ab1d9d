import type { Browser, Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { eventually } from './harness/eventually'
import { logIn } from './harness/logIn'
import { Phone } from './harness/Phone'
import { startBackend, type BackendProcess, type TestAccount } from './harness/startBackend'
import { startWebBrowser } from './harness/startWebBrowser'

vi.setConfig({ testTimeout: 90_000 })

interface Row {
  id: string
  content: string
  dailyDoc?: string
}

const vaultId = crypto.randomUUID()
const documents = `/api/v1/${vaultId}/documents`
const sentence = 'the quick brown fox jumps over the lazy dog and runs far away into the woods'

let backend: BackendProcess
let browser: Browser
let web: Page
/** Its requests play the other device. */
let account: TestAccount

const create = (path: string, body: object) => account.http.request('POST', path, { body })
const listPages = async () => (await account.http.request<Row[]>('GET', documents)).data ?? []

beforeAll(async () => {
  ;[backend, browser] = await Promise.all([startBackend(), startWebBrowser()])
  account = await backend.register()
  await create('/api/v1/vaults', { id: vaultId, name: 'Notes', type: 'remote' })
  await create(documents, { id: 'plan', title: 'Plan', content: '<p>Plan: </p>', projectId: null })
  web = await browser.newPage()
  await web.goto(backend.url)
  await logIn(web, account)
})
afterAll(() => Promise.all([browser.close(), backend.remove()]))

async function typeDuring({ keyboard }: Page, elsewhere: () => Promise<unknown>): Promise<void> {
  await keyboard.type(sentence.slice(0, 10), { delay: 50 })
  await Promise.all([keyboard.type(sentence.slice(10), { delay: 50 }), elsewhere()])
}

test('typing goes on in the page of a day that is merged into that of another device', async () => {
  await web.locator('.ProseMirror').click()
  await web.keyboard.type('Here: ')
  const { dailyDoc } = await vi.waitUntil(async () => (await listPages()).find(page => page.dailyDoc), 30_000)
  const earlier = { id: 'earlier', title: 'Day', dailyDoc, createdAt: '2001-01-01', content: '<p>Elsewhere</p>' }
  await typeDuring(web, () => create(documents, earlier))

  await eventually(async () =>
    expect((await listPages()).filter(page => page.dailyDoc)).toMatchObject([
      { id: 'earlier', content: `<p>Elsewhere</p><p>Here: ${sentence}</p>` },
    ]),
  )
})

test('two people type in one page, each where their caret is', async () => {
  const shared = { id: 'shared', title: 'Shared', content: '<p>Ada:</p><p>Bob:</p><p>End</p>', projectId: null }
  await create(documents, shared)
  const other = await (await browser.createBrowserContext()).newPage()
  await other.goto(backend.url)
  await logIn(other, account)
  const write = async (page: Page, name: string) => {
    await page.locator('#sidebar ::-p-text(Shared)').click()
    await page.locator(`.ProseMirror ::-p-text(${name})`).click()
    await page.keyboard.press('End')
    await page.keyboard.type(` ${sentence} ${sentence}`, { delay: 50 })
  }
  await Promise.all([write(web, 'Ada:'), write(other, 'Bob:')])

  const lines = ['Ada:', 'Bob:'].map(name => `<p>${name} ${sentence} ${sentence}</p>`)
  await eventually(async () =>
    expect((await listPages()).find(({ id }) => id === 'shared')?.content).toBe(`${lines.join('')}<p>End</p>`),
  )
  await other.close()
})

test('no letter is lost of a page that another device deletes', async () => {
  await web.locator('#sidebar ::-p-text(Plan)').click()
  await web.locator('.ProseMirror ::-p-text(Plan:)').click()
  await web.keyboard.press('End')
  await typeDuring(web, () => account.http.request('DELETE', `${documents}/plan`))
  await eventually(async () => expect((await listPages()).find(({ id }) => id === 'plan')?.content).toContain(sentence))
})

test('on a phone, too, typing goes on in a merged day', async () => {
  await web.close()
  const { page } = await Phone.open(browser, 'ios', backend.url)
  await logIn(page, account)
  await page.waitForSelector('.ProseMirror ::-p-text(Elsewhere)')
  await page.locator('#editor-wrapper .footer').click()
  await page.waitForSelector('.ProseMirror-focused')
  const [{ dailyDoc } = {}] = (await listPages()).filter(row => row.dailyDoc)
  const earliest = { id: 'earliest', title: 'Day', dailyDoc, createdAt: '2000-01-01', content: '<p>First</p>' }
  await typeDuring(page, () => create(documents, earliest))
  await eventually(async () => {
    const [day, ...others] = (await listPages()).filter(row => row.dailyDoc)
    expect([day?.id, others]).toEqual(['earliest', []])
    expect(day?.content).toMatch(new RegExp(`First.*${sentence}${sentence}`))
  })
})
