import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { WritePace } from './WritePace'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Saves the page at these seconds. Answers when its file was written. */
async function write(saves: number[], isFromOthers = false): Promise<number[]> {
  const pace = new WritePace()
  if (isFromOthers) pace.setFree(true)
  const written: number[] = []
  for (let second = 0; second < 30; second++) {
    const note = () => written.push(second)
    if (saves.includes(second) && !pace.holds('vault/page', note, isFromOthers)) note()
    await vi.advanceTimersByTimeAsync(1000)
  }
  return written
}

test('a file is written at the first change, at a pause, and now and then when there is none', async () => {
  expect(await write([0, 1, 2])).toHaveLength(2)
  expect(await write([0, 20])).toEqual([0, 20])
  const always = Array.from({ length: 24 }, (_, second) => second)
  expect((await write(always)).length).toBeLessThan(6)
  // Nobody looks at the window in which these arrive.
  expect((await write(always, true)).length).toBeLessThan(3)
})

test('it is written at once when the page is closed or nobody writes here any more', async () => {
  const count = async (act: (pace: WritePace) => void) => {
    const pace = new WritePace()
    const done = vi.fn()
    pace.holds('vault/page', done)
    pace.holds('vault/page', done)
    act(pace)
    await pace.released('vault/page')
    return done.mock.calls.length
  }
  expect(await count(pace => pace.leave('page'))).toBe(1)
  expect(await count(pace => pace.setFree(true))).toBe(1)
})

test('while another program brings the file of what is written elsewhere, it is not written here', async () => {
  const pace = new WritePace()
  const write = vi.fn()
  for (let second = 0; second < 180; second++) {
    pace.holds('vault/page', write, true)
    if (second % 9 === 8) pace.renew('vault/page')
    await vi.advanceTimersByTimeAsync(1000)
  }
  expect(write).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(write).toHaveBeenCalledOnce()
})
