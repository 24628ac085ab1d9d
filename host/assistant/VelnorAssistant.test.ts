import { ChildProcess } from 'node:child_process'
import { afterEach, expect, test, vi } from 'vitest'
import { serveAssistant } from './serveAssistant'
import { UnimplementedVelnorAssistantService } from './UnimplementedVelnorAssistantService'
import { VelnorAssistant } from './VelnorAssistant'

afterEach(() => void vi.useRealTimers())

/** The real service on the real port, in place of a process of its own. */
function createAssistant() {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const ends: (() => void)[] = []
  const assistant = new VelnorAssistant(argument => {
    const server = serveAssistant(argument.replace('--port=', ''))
    const child = new ChildProcess()
    ends.push(() => {
      server.forceShutdown()
      child.emit('exit', 1)
      child.emit('close', 1)
    })
    return child
  })
  async function endWhenActive(): Promise<void> {
    await vi.waitUntil(() => assistant.isActive(), { timeout: 10_000 })
    ends.at(-1)!()
  }
  return { assistant, ends, endWhenActive }
}

test('answers, and is not started again once the host quits', async () => {
  const { assistant, ends } = createAssistant()
  await assistant.start()
  const reply = await assistant.quickadd('café tomorrow', '2025-03-12T10:00:00', { pm_bias: true, date_format: 'US' })
  expect(reply).toMatchObject({
    text: 'café',
    date: '2025-03-13',
    start: '',
    end: '',
    rrule: '',
    parsed_text: 'tomorrow',
  })

  assistant.quit()
  ends[0]!()
  await assistant.start()
  expect([assistant.isActive(), ends.length]).toEqual([false, 1])
})

test('gives up after five restarts, but forgets those of long ago', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
  const { assistant, ends, endWhenActive } = createAssistant()
  await assistant.start()
  await endWhenActive()
  await vi.waitUntil(() => assistant.isActive(), { timeout: 10_000 })
  vi.advanceTimersByTime(20_000)
  for (let count = 0; count < 6; count++) await endWhenActive()
  await assistant.start()
  expect([assistant.isActive(), ends.length]).toEqual([false, 7])
}, 30_000)

test('the wire carries only what is set, and what it does not know is passed over', () => {
  const { requestSerialize, responseDeserialize } = UnimplementedVelnorAssistantService.Quickadd
  const request = requestSerialize({ pm_bias: false, fallback: false, data: 'a', ts: 'b', date_format: '' })
  expect([...request]).toEqual([0x1a, 1, 97, 0x22, 1, 98])
  expect(responseDeserialize(Buffer.from([0x12, 1, 97, 0x1a, 1, 98]))).toMatchObject({ text: '', date: 'b' })
})
