import { once } from 'node:events'
import { readFile, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { addDays, startOfDay } from 'date-fns'
import type { KeyInput, Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { failureTexts } from '@/shared/assistant/failureTexts'
import { outsideAddresses } from '@/shared/pageHtml/fixtures/outsideAddresses'
import { ChatStandIn, type ChatStep } from './harness/ChatStandIn'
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
      'Postcard.md': `Here ![it is](${outside}/own).`,
      'Letter.md': 'Dear all,\n\nthere is a ![picture][waiting].',
      'Garden.md': 'First words.\n\nBeans are sown in May.\n\nLast words.',
      'Steps.md': '- lawn\n  - mow\n  - rake\n- hedge',
      'Chart.md': '```mermaid\ngraph TD\nOwn\n```',
      'Trip.md': 'The flight leaves at nine and lands at ten.',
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

const fileOf = (title: string) => readFile(join(application.folder, `${title}.md`), 'utf8')
/** What stands in a page until its answer comes. */
const signs = '.awaited-answer'

async function selectLine(title: string, line: string): Promise<void> {
  await page.locator(`.sidebar ::-p-text(${title})`).click()
  await page.locator(`.ProseMirror ::-p-text(${line})`).click({ count: 3 })
}

/** Until the menu is seen, a click goes through it to the page. */
const clickInMenu = (button: string) => page.locator(`.bubble-menu.visible [aria-label="${button}"]`).click()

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
  // The files of a vault in the cloud are written later.
  await page.evaluate(() => {
    const { vault } = window.services.entities
    return vault.saveToStore({ id: vault.active!.id, type: 'local' })
  })
})

test('a question reaches the model with the right records, and the sources of its answer open', async () => {
  const is = (operation: string, value: unknown) => ({ operation, value })
  const thisWeek = { status: is('eq', 'open'), start_date: is('gte', 0), end_date: is('lte', 6) }
  chat.answers.push(
    [{ tool: 'get_relevant_content', args: { properties_match: thisWeek } }],
    [{ tool: 'get_relevant_content', args: { content_match: 'nowhere' } }],
    ['Pay the **re', 'nt**. ![](http://spy.test/a) <img src=x onerror=alert(1)> [Go](javascript:alert(1))'],
  )
  await ask('my open tasks this week')
  await expectText('.answer', 'Source Pages:')
  const { content } = JSON.parse(chat.requests.at(-2)!.messages.at(-1)!.content as string) as { content: unknown }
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
  chat.answers.push([{ tool: 'create_page', args: { title: 'News', content, open: true } }], [content], [content])
  await ask('What is new?')
  await expectText('.tab-info', 'News')
  await expectText('.ProseMirror', 'That is all.')
  await selectLine('Letter', 'Dear all')
  await clickInMenu('TL;DR')
  await expectText('.ProseMirror blockquote', 'That is all.')

  await page.locator('.sidebar ::-p-text(Postcard)').click()
  await eventually(() => expect(fetched).toContain('/own'))
  expect(fetched).toEqual(['/own'])
})

/** Has the assistant make a summary and a diagram of the line. The answers come when the returned function is called. */
async function summarizeAndDraw(
  title: string,
  line: string,
  summary: ChatStep[],
  diagram: ChatStep,
): Promise<() => void> {
  let goOn = () => {}
  const gate = new Promise<void>(resolve => (goOn = resolve))
  chat.answers.push([summary[0]!, gate, ...summary.slice(1)], [gate, diagram])
  for (const [index, button] of ['TL;DR', 'Mermaid Wizard'].entries()) {
    await selectLine(title, line)
    await clickInMenu(button)
    await eventually(async () => expect(await page.$$(signs)).toHaveLength(index + 1))
  }
  return goOn
}

test('a summary and a diagram land whole below their line while one types on in it', async () => {
  const before = await fileOf('Garden')
  const summary = ['Beans', ' in May.\n\nThat is all.']
  const diagram = '```mermaid\ngraph TD\n  A(Sow) --> B(Reap)\n```'
  const goOn = await summarizeAndDraw('Garden', 'Beans are sown', summary, diagram)
  await page.keyboard.type(' Or in June.')
  await eventually(async () => expect(await fileOf('Garden')).toBe(before.replace('May.', 'May. Or in June.')))

  goOn()
  await page.waitForSelector(signs, { hidden: true })
  await page.keyboard.type(' Or later.')
  await eventually(async () => {
    const file = await fileOf('Garden')
    expect(file).toContain('Beans are sown in May. Or in June. Or later.\n')
    expect(file).toContain('> Beans in May.\n> That is all.')
    expect(file).toContain('```mermaid\ngraph TD\n  A(Sow) --> B(Reap)\n```')
    expect(file).toMatch(/Or later\.[^]*> Beans[^]*> That[^]*Last words\./)
  })
})

test('a summary of an item comes right below it', async () => {
  chat.answers.push(['Soon.'])
  await selectLine('Steps', 'mow')
  await clickInMenu('TL;DR')
  await eventually(async () =>
    expect(await fileOf('Steps')).toMatch(/^- lawn\n\s+- mow\n\s*> Soon\.\n\s*- rake\n- hedge/),
  )
})

test('a summary and a diagram come into a page that was left and has become shorter meanwhile', async () => {
  const summary = ['Rent ', 'is due.\n\nSoon.']
  const goOn = await summarizeAndDraw('Plans', 'The rent', summary, 'graph TD\n  A(Earn) --> B(Pay)')
  await page.locator('.sidebar ::-p-text(Someday)').click()
  await expectText('.ProseMirror', 'paint the fence')
  await writeFile(join(application.folder, 'Plans.md'), 'Paid.')
  await page.locator('.sidebar ::-p-text(Plans)').click()
  await expectText('.ProseMirror', 'Paid.')
  expect(await page.$$(signs)).toHaveLength(2)
  await page.locator('.sidebar ::-p-text(Someday)').click()

  goOn()
  await eventually(async () => expect(await fileOf('Plans')).toContain('Earn'))
  expect(await fileOf('Plans')).toMatch(/^Paid\.\n[^]*> Rent is due\.\n> Soon\./)
  expect(await textOf('.ProseMirror')).not.toContain('due')
})

test('the wizard of a diagram replaces its text, and undo brings back what was typed while it ran', async () => {
  let goOn = () => {}
  const typed = new Promise<void>(resolve => (goOn = resolve))
  chat.answers.push([typed, 'graph TD\n  Wizard'])
  const source = '.cm-content'
  await page.locator('.sidebar ::-p-text(Chart)').click()
  await page.locator('.ProseMirror .mermaid-node').click()
  await page.waitForSelector(`${source}:focus`)
  await page.locator('[aria-label="Generate diagram with Assistant"]').click()
  await page.waitForSelector('[aria-label="Description"]:focus')
  await page.keyboard.type('A wizard')
  await click('Generate')
  await page.locator(source).click()
  await press('Control', 'End')
  await page.keyboard.type('-->Mine')
  await expectText(source, 'Own-->Mine')
  goOn()
  await expectText(source, 'Wizard')
  expect(await textOf(source)).not.toContain('Mine')
  await page.locator(source).click()
  await press('Control', 'z')
  await expectText(source, 'Own-->Mine')
  await press('Shift', 'Enter')
  await eventually(async () => expect(await fileOf('Chart')).toContain('Own-->Mine'))
})

test('a summary and a diagram that could not be made leave the page as it was', async () => {
  const before = await fileOf('Trip')
  const goOn = await summarizeAndDraw('Trip', 'The flight leaves', ['Half', { fault: 'cut' }], 'Not possible')
  goOn()
  await expectText('body', failureTexts.stalled)
  await expectText('body', 'Could not generate chart')
  await page.waitForSelector(signs, { hidden: true })
  expect(await fileOf('Trip')).toBe(before)
})

test('switched off, it has no way in, and the key stays for other devices', async () => {
  await openSettings()
  await click('Enable velnor Assistant')
  await closeDialog()
  await press('Control', 'Shift', 'F')
  await expectText('.search-modal header', 'Search')
  expect(await textOf('.search-modal header')).toBe('Search')
  await closeDialog()
  await openSettings()
  await click('Enable velnor Assistant')
  await expectText('[role=dialog]', 'Using custom OpenAI API Key')
})
