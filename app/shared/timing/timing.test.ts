import { beforeEach, expect, test, vi } from 'vitest'
import { createTurns, keyedDebounce, rafThrottle, SerialQueue } from '.'

beforeEach(() => {
  vi.useFakeTimers()
  return () => vi.useRealTimers()
})

test('jobs run one after another, whatever becomes of them, and everybody who waits is told', async () => {
  const queue = new SerialQueue()
  const steps: string[] = []
  const job = (name: string) => async () => {
    steps.push(`${name} starts`)
    await vi.advanceTimersByTimeAsync(10)
    steps.push(`${name} ends`)
    if (name === 'first') queue.execute(job('added'))
    if (name === 'second') throw new Error('This one fails')
  }

  queue.execute(job('first'))
  queue.execute(job('second'))
  expect(steps).toEqual(['first starts'])
  await Promise.all([queue.awaitQueueFinish(), queue.awaitQueueFinish()])
  expect(steps.filter(step => step.endsWith('starts'))).toEqual(['first starts', 'second starts', 'added starts'])
  expect(steps.indexOf('first ends')).toBeLessThan(steps.indexOf('second starts'))

  await queue.awaitQueueFinish()
})

test('whoever waits for turns waits for the work that was given until then, however it ends', async () => {
  const inTurn = createTurns()
  const steps: string[] = []
  const work = (name: string) => async () => {
    await vi.advanceTimersByTimeAsync(10)
    steps.push(name)
    if (name === 'second') throw new Error('This one fails')
  }

  await inTurn.settled()
  void inTurn(work('first'))
  const second = inTurn(work('second'))
  const waiting = inTurn.settled().then(() => steps.push('settled'))
  const third = inTurn(work('third'))
  await expect(second).rejects.toThrow('This one fails')
  await Promise.all([waiting, third])
  expect(steps).toEqual(['first', 'second', 'settled', 'third'])
})

test('calls are debounced for each key by itself', () => {
  const save = vi.fn<(id: string, text: string) => void>()
  const saveSoon = keyedDebounce(save, 500, { maxWait: 800 })
  saveSoon('a', 'typed')
  saveSoon('b', 'typed')
  vi.advanceTimersByTime(400)
  saveSoon('a', 'typed on')
  saveSoon.flush('b', '')
  saveSoon.flush('c', '')
  expect(save.mock.calls).toEqual([['b', 'typed']])

  vi.advanceTimersByTime(400)
  expect(save.mock.calls).toEqual([
    ['b', 'typed'],
    ['a', 'typed on'],
  ])
})

test('only the latest callback runs at a frame', () => {
  const frames: (() => void)[] = []
  const atNextFrame = rafThrottle(run => frames.push(run))
  const painted: number[] = []
  for (const value of [1, 2]) atNextFrame(() => painted.push(value))
  frames.shift()?.()
  atNextFrame(() => painted.push(3))
  frames.shift()?.()
  expect({ painted, left: frames.length }).toEqual({ painted: [2, 3], left: 0 })
})
