import { once } from 'node:events'
import { readFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { addDays, startOfDay } from 'date-fns'
import type { KeyInput, Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { failureTexts } from '@/shared/assistant/failureTexts'
import { outsideAddresses } from '@/shared/pageHtml/fixtures/outsideAddresses'
import { ChatStandIn } from './harness/ChatStandIn'
import { eventually } from './harness/eventually'
import { exposeServices } from './harness/exposeServices'
import { openFirstVault } from './harness/openFirstVault'
import { pressTogether } from './harness/pressTogether'
import { type Application, startApplication } from './harness/startApplication'

let chat: ChatStandIn
/** Somebody who waits for what the assistant can be made to fetch. */
const fetched: string[] = []
const stranger = createServer(({ url }, response) => {
  fetched.push(url!)
  response.end()
})
let outside: string
let application: Application
let page: Page

beforeAll(async () => {
  const inDays = (days: number) => `start:date:${startOfDay(addDays(new Date(), days)).getTime()}`
  chat = await ChatStandIn.start()
  await once(stranger.listen(0, '127.0.0.1'), 'listening')
  outside = `http://127.0.0.1:${(stranger.address() as AddressInfo).port}`
  application = await startApplication({
    files: {
      'Chores.md': `- [ ] pay the rent  ${inDays(2)}\n- [x] empty the bins  ${inDays(1)}`,
      'Someday.md': `- [ ] paint the fence  ${inDays(40)}`,
      'Plans.md': 'The rent is paid on the first.',
      'Postcard.md': `Here ![it is](${outside}/own).\n\nAnd ![there][waiting].`,
      'Garden.md': 'First words.\n\nBeans are sown in May.',
    },
    config: { chatService: { url: chat.url, model: 'chosen' } },
  })
  page = application.page
  await openFirstVault(page)
  await exposeServices(page)
})
afterAll(async () => {
  chat.stop()
  stranger.close()
  await application.remove()
})

const press = (...keys: KeyInput[]) => pressTogether(page, ...keys)

const textOf = (selector: string) => page.$eval(selector, element => (element as HTMLElement).innerText.trim())
const expectText = (selector: string, text: string) =>
  eventually(async () => expect(await textOf(selector)).toContain(text))
const click = (text: string) => page.locator(`::-p-text(${text})`).click()

async function closeDialog(): Promise<void> {
  await press('Escape')
  await page.waitForSelector('[role=dialog]', { hidden: true })
}

async function addKey(key: string): Promise<void> {
  await click('Add Your OpenAI API Key')
  await page.waitForSelector('[type=password]:focus')
  await page.keyboard.type(`${key}\n`)
  await page.waitForSelector('::-p-text(Using custom OpenAI API Key)')
  await closeDialog()
}

async function ask(question: string): Promise<void> {
  await press('Control', 'j')
  await page.waitForSelector('[placeholder="Search with assistant"]:focus')
  await page.keyboard.type(`${question}\n`)
}

/** The tab is listed for vaults in the cloud, which need not be reached for this. */
async function openSettings(): Promise<void> {
  await page.evaluate(async () => {
    const { entities, utils } = window.services
    await entities.vault.saveToStore({ id: entities.vault.active!.id, type: 'remote' })
    utils.navigation.openSettings('assistant')
  })
}

test('a wrong key is named as such, and can be replaced', async () => {
  await openSettings()
  await click('Enable velnor Assistant')
  await addKey('sk-wrong')
  await ask('Anybody there?')
  await expectText('.assistant-result', failureTexts.wrongKey)
  await closeDialog()

  await openSettings()
  await page.locator('[aria-label="Remove API key"]').click()
  await page.waitForSelector('::-p-text(Usage Today: 1 / 25)')
  await addKey(chat.key)
})

test('a question reaches the model with the right records, and the sources of its answer open', async () => {
  const is = (operation: string, value: unknown) => ({ operation, value })
  const thisWeek = { status: is('eq', 'open'), start_date: is('gte', 0), end_date: is('lte', 6) }
  chat.answers.push(
    [{ tool: 'get_relevant_content', args: { properties_match: thisWeek } }],
    ['Pay the **re', 'nt**. ![](http://spy.test/a) <img src=x onerror=alert(1)> [Go](javascript:alert(1))'],
  )
  await ask('my open tasks this week')
  await expectText('.answer', 'Source Pages:')
  const { content } = JSON.parse(chat.requests.at(-1)!.messages.at(-1)!.content as string) as { content: unknown }
  expect(content).toMatchObject([{ title: 'Chores', matchingTasks: [{ text: 'pay the rent' }] }])

  await press('Tab')
  await page.waitForSelector('[placeholder="Search titles and texts"]:focus')
  await press('Tab')
  await expectText('.assistant-result strong', 'rent')
  expect(await page.$('.assistant-result :is(img, [href])')).toBeNull()
  await press('ArrowDown')
  await press('Enter')
  await expectText('.tab-info', 'Chores')
})

test('a closed dialog hangs up, and a page that is asked for is made and opened', async () => {
  chat.answers.push(['Well', { fault: 'stall' }])
  await ask('Think hard')
  await expectText('.assistant-result', 'Well')
  await closeDialog()
  await eventually(() => expect(chat.requests.at(-1)?.isOver).toBe(true))

  const args = { title: 'Seeds', content: '# Beans\n\n![](https://spy.test/a.png)', open: true }
  chat.answers.push([{ tool: 'create_page', args }], ['Done.'])
  await ask('Make a page')
  await expectText('.tab-info', 'Seeds')
  await expectText('.ProseMirror a', 'https://spy.test/a.png')
})

test('nothing that the model writes is fetched by being looked at, whatever a page has told it', async () => {
  const forms = Object.values(outsideAddresses).map((write, index) => write(`${outside}/${index}`))
  const content = [...forms, 'That is all.'].join('\n\n')
  chat.answers.push([{ tool: 'create_page', args: { title: 'News', content, open: true } }], [content])
  await ask('What is new?')
  await expectText('.tab-info', 'News')
  await expectText('.ProseMirror', 'That is all.')

  await page.locator('.sidebar ::-p-text(Postcard)').click()
  await eventually(() => expect(fetched).toContain('/own'))
  expect(fetched).toEqual(['/own'])
})

test('a summary and a diagram land in the page while one types elsewhere in it', async () => {
  let goOn = () => {}
  const typed = new Promise<void>(resolve => (goOn = resolve))
  chat.answers.push(
    ['Beans', typed, ' in May.\n\nThat is all.'],
    [typed, '```mermaid\ngraph TD\n  A(Sow) --> B(Reap)\n```'],
  )
  await page.locator('.sidebar ::-p-text(Garden)').click()

  for (const button of ['TL;DR', 'Mermaid Wizard']) {
    await page.locator('.ProseMirror ::-p-text(Beans are sown)').click({ count: 3 })
    // Until the menu is seen, a click goes through it to the page.
    await page.locator(`.bubble-menu.visible [aria-label="${button}"]`).click()
    await expectText('.ProseMirror blockquote', 'Beans')
  }
  await expectText('.ProseMirror', 'Loading...')
  await page.locator('.ProseMirror ::-p-text(First words)').click()
  await press('End')
  await page.keyboard.type(' Before,')
  goOn()
  await expectText('.ProseMirror', 'Reap')
  await expectText('.ProseMirror blockquote', 'Beans in May.\n\nThat is all.')
  await page.keyboard.type(' after.')
  await expectText('.ProseMirror', 'First words. Before, after.')
})

test('a summary and a diagram are complete in a page that was left meanwhile', async () => {
  let goOn = () => {}
  const left = new Promise<void>(resolve => (goOn = resolve))
  chat.answers.push(['Rent ', left, 'is due.\n\nSoon.'], [left, 'graph TD\n  A(Earn) --> B(Pay)'])
  await page.locator('.sidebar ::-p-text(Plans)').click()
  for (const button of ['TL;DR', 'Mermaid Wizard']) {
    await page.locator('.ProseMirror ::-p-text(The rent)').click({ count: 3 })
    await page.locator(`.bubble-menu.visible [aria-label="${button}"]`).click()
    await expectText('.ProseMirror blockquote', 'Rent')
  }
  await expectText('.ProseMirror', 'Loading...')

  await page.locator('.sidebar ::-p-text(Someday)').click()
  await expectText('.ProseMirror', 'paint the fence')
  goOn()
  await eventually(async () => expect(await readFile(join(application.folder, 'Plans.md'), 'utf8')).toContain('Earn'))
  expect(await textOf('.ProseMirror')).not.toContain('due')
  await page.locator('.sidebar ::-p-text(Plans)').click()
  await expectText('.ProseMirror blockquote', 'Rent is due.\n\nSoon.')
  await expectText('.ProseMirror', 'Pay')
})

test('a summary and a diagram that could not be made leave nothing in the page', async () => {
  chat.answers.push([{ fault: 'error' }], ['Not possible'])
  await page.locator('.sidebar ::-p-text(Garden)').click()
  await expectText('.ProseMirror', 'Beans are sown')
  const listBlocks = () => page.$$eval('.ProseMirror > *', blocks => blocks.map(({ textContent }) => textContent))
  const before = await listBlocks()
  for (const [button, message] of [
    ['TL;DR', 'could not answer'],
    ['Mermaid Wizard', 'Could not generate chart'],
  ] as const) {
    await page.locator('.ProseMirror ::-p-text(Beans are sown)').click({ count: 3 })
    await page.locator(`.bubble-menu.visible [aria-label="${button}"]`).click()
    await expectText('body', message)
    await eventually(async () => expect(await listBlocks()).toEqual(before))
  }
})

test('switched off, it has neither a key nor a way in', async () => {
  await openSettings()
  await click('Enable velnor Assistant')
  await closeDialog()
  await press('Control', 'Shift', 'F')
  await expectText('.search-modal header', 'Search')
  expect(await textOf('.search-modal header')).toBe('Search')
  const stored = () =>
    page.evaluate(() =>
      window.services.workers.database.list(window.services.entities.vault.active!.id, 'integrations'),
    )
  await eventually(async () => expect(await stored()).toEqual([]))
})
