import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { failureTexts } from '@/shared/assistant/failureTexts'
import { WorkerService } from '@/shared/bus'
import type { AssistantAccess, AssistantMessage } from '@/shared/bus/requests/assistant'
import { ChatStandIn, type ChatStep } from '../../tests/harness/ChatStandIn'
import { startBackend, type BackendProcess } from '../../tests/harness/startBackend'
import { AssistantWorkerService } from './AssistantWorkerService'

vi.setConfig({ testTimeout: 30_000, hookTimeout: 30_000 })
const patiently = { timeout: 20_000 }
const pages = ['one', 'two', 'three', 'four', 'five', 'six'].map(title => ({
  id: `id-${title}`,
  title,
  mdContent: title,
}))

let chat: ChatStandIn
let backend: BackendProcess
let around: Surroundings

/** The window and the other workers, as the assistant meets them on the bus. */
class Surroundings extends WorkerService {
  override invokeTimeout = 25_000
  readonly told: AssistantMessage[] = []
  access: AssistantAccess | null = { type: 'custom', isActive: true, apiKey: ` ${chat.key}\n` }
  assistantEnabled = true
  accessToken = 'expired'
  renewedToken = ''

  constructor(
    patience = 20_000,
    readonly channel = new MessageChannel(),
  ) {
    super(channel.port1)
    new AssistantWorkerService(channel.port2, patience)
    const config = { baseUrl: backend.url, chatService: { url: chat.url, model: 'chosen' } }
    this.emit('assistant', 'assistant initialize', { config })
  }

  /** Answers all that was said. */
  async run(operation = 'assistant ask assistant', isReading = false): Promise<string> {
    this.told.length = 0
    this.emit('assistant', operation, { vaultId: 'v', chatId: 'chat', message: 'Well?', isReading })
    await expect.poll(() => this.told.at(-1)?.type, patiently).toBe('end')
    return this.told.map(({ type, content }) => (type === 'content' ? content : '')).join('')
  }

  override processMessage(operation: string, payload: unknown): unknown {
    if (operation === 'emit') this.told.push((payload as { data: AssistantMessage }).data)
    // Another device has made a record before it knew of this one.
    const accesses = this.access && [{ type: 'default', isActive: true }, this.access]
    const hits = pages.map(({ id }, score) => ({ id, score, searchIndexType: 'document' }))
    const answers: Record<string, unknown> = {
      'database retireve': { assistantEnabled: this.assistantEnabled },
      'database list': accesses?.map(data => ({ type: 'ai_assistant', data })) ?? [],
      'database get user': { credentials: { accessToken: this.accessToken } },
      'cloud refresh credentials': { accessToken: this.renewedToken },
      'search query': { documents: [{ id: '', searchIndexType: 'my-day' }, ...hits] },
      'database list by ids': pages,
      'utils parse md to html': ['<p></p>'],
    }
    return answers[operation] ?? {}
  }
}

beforeAll(async () => {
  chat = await ChatStandIn.start()
  const settings = { VELNOR_CHAT_URL: chat.url, VELNOR_CHAT_MODEL: 'ours', VELNOR_CHAT_DAILY_LIMIT: '2' }
  backend = await startBackend({ ...settings, VELNOR_CHAT_KEY: chat.key })
})
afterAll(async () => {
  chat.stop()
  await backend.remove()
})
beforeEach(() => {
  chat.requests.length = chat.answers.length = 0
  around = new Surroundings()
})
afterEach(() => around.channel.port1.close())

const lookUp: ChatStep = { tool: 'get_relevant_content', args: { content_match: 'a word, another' } }

test('the model reads the five best records, and the window learns their ids', async () => {
  chat.answers.push(['Let me see.', lookUp], ['It is ', 'six.'])
  expect(await around.run()).toBe('Let me see.\n\nIt is six.')
  expect(around.told.map(({ type }) => type)).toEqual(['content', 'tool', 'content', 'content', 'end'])

  const result = chat.requests[1]!.messages.at(-1)!
  expect(result).toMatchObject({ role: 'tool', tool_call_id: 'call-0' })
  expect(result.content).toContain('"totalResultsCount":6,"providedResultsCount":5},"content":[{"title":"six"')
  expect(result.content).not.toContain('id-')
  const ids = ['id-six', 'id-five', 'id-four', 'id-three', 'id-two']
  expect(around.told[1]).toMatchObject({ content: { toolName: 'get_relevant_content', ids } })
  expect(await around.invoke('assistant', 'assistant get tool context', { chatId: 'chat' })).toEqual(ids)
})

test.each<{ name: string; steps?: ChatStep[][]; given?: Partial<Surroundings>; said: string }>([
  {
    name: 'a wrong key',
    given: { access: { type: 'custom', isActive: true, apiKey: 'sk-wrong' } },
    said: failureTexts.wrongKey,
  },
  { name: 'a stream that ends early', steps: [['Half', { fault: 'cut' }]], said: `Half\n\n${failureTexts.stalled}` },
  { name: 'the limit of the model', steps: [['Half', { fault: 'limit' }]], said: `Half\n\n${failureTexts.cut}` },
  { name: 'an error in the stream', steps: [[{ fault: 'error' }]], said: failureTexts.other },
  {
    name: 'a model that never stops looking',
    steps: Array.from({ length: 9 }, () => [lookUp]),
    said: failureTexts.other,
  },
  {
    name: 'a page that is not saved',
    steps: [[{ tool: 'create_page', args: {} }], ['Done!']],
    said: failureTexts.other,
  },
])('$name ends the answer with a message', async ({ steps = [], given, said }) => {
  Object.assign(around, given)
  chat.answers.push(...steps)
  expect(await around.run()).toBe(said)
})

test('a summary comes whole, or not at all', async () => {
  around.channel.port1.close()
  around = new Surroundings(1500)
  chat.answers.push([{ thinks: 3000 }, 'Wh', 'ole <b>\n\n', 'answer'], ['Half', { fault: 'stall' }])
  expect(await around.run('assistant generate summary')).toBe('<p>Whole &lt;b&gt;</p><p>answer</p>')
  expect(around.told.map(({ type }) => type)).toEqual(['content', 'end'])
  expect(await around.run('assistant generate summary')).toBe('')
  expect(around.told.at(-1)).toEqual({ type: 'end', content: { failure: failureTexts.stalled } })
  expect(chat.requests[0]).not.toHaveProperty('tools')
})

test('while the vault is still being read, the model hears of it', async () => {
  const args = { properties_match: { status: { value: 'open' } } }
  chat.answers.push([lookUp], ['Nothing.'], [{ tool: 'get_relevant_content', args }], ['Nothing.'])
  await around.run('assistant ask assistant', true)
  await around.run('assistant ask assistant', true)
  for (const at of [1, 3]) {
    expect(chat.requests[at]!.messages.at(-1)!.content).toContain('"isVaultStillBeingRead":true')
  }
})

test.each([{ assistantEnabled: false }, { access: null }])('with %o nothing is sent', async given => {
  Object.assign(around, given)
  expect(await around.run()).toBe(failureTexts.off)
  expect(chat.requests).toEqual([])
})

test("the backend lends its key to an account for the day's questions, and hangs up when nobody listens", async () => {
  around.access = { type: 'default', isActive: true }
  around.renewedToken = 'expired'
  expect(await around.run()).toBe(failureTexts.signedOut)

  around.renewedToken = (await backend.register()).credentials.accessToken
  chat.answers.push([lookUp], ['First'], ['Sec', { fault: 'stall' }])
  expect(await around.run()).toBe('First')
  expect(chat.requests.map(({ model }) => model)).toEqual(['ours', 'ours'])

  const second = around.run()
  await expect.poll(() => around.told, patiently).toHaveLength(1)
  around.emit('assistant', 'assistant cancel', { chatId: 'chat' })
  expect(await second).toBe('Sec')
  await expect.poll(() => chat.requests.at(-1)?.isOver, patiently).toBe(true)

  await backend.kill()
  await backend.start()
  expect(await around.run()).toBe(failureTexts.dailyLimit)
})
