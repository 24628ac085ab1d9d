import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { stoodStillKey } from '@/shared/constants/standstill'
import { Emitter } from '../shell/Emitter'
import type { ShellWindow, WindowEvents } from '../shell/DesktopShell'
import { noteStandstill } from './noteStandstill'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** What the next start finds after these steps, each of which takes so many seconds. */
async function noteAfter(steps: [step: 'answers' | 'silent' | 'hide' | 'show' | 'closed', seconds: number][]) {
  const settings = new Map<string, unknown>()
  const page = new Emitter<WindowEvents>()
  let isSilent = false
  const waiting: { resolve: () => void; reject: (error: Error) => void }[] = []
  const isFocused = () =>
    new Promise<void>((resolve, reject) => (isSilent ? waiting.push({ resolve, reject }) : resolve()))
  const store = {
    get: (key: string) => settings.get(key),
    set: (key: string, value: unknown) => void settings.set(key, value),
    delete: (key: string) => void settings.delete(key),
  }
  noteStandstill(Object.assign(page, { isFocused }) as unknown as ShellWindow, store)
  page.emit('ready')
  for (const [step, seconds] of steps) {
    if (step === 'answers') for (const { resolve } of waiting.splice(0)) resolve()
    if (step === 'closed') for (const { reject } of waiting.splice(0)) reject(new Error('The page has gone'))
    if (step === 'answers' || step === 'silent') isSilent = step === 'silent'
    else page.emit(step)
    await vi.advanceTimersByTimeAsync(seconds * 1000)
  }
  return settings.get(stoodStillKey) ?? false
}

test.each<{ name: string; steps: Parameters<typeof noteAfter>[0]; isNoted: boolean }>([
  { name: 'a window that is ended while it stands still', steps: [['silent', 11]], isNoted: true },
  {
    name: 'a window that goes on after a while',
    steps: [
      ['silent', 11],
      ['answers', 1],
    ],
    isNoted: false,
  },
  {
    name: 'a window that is closed after a while, and takes long to go',
    steps: [
      ['silent', 11],
      ['hide', 20],
      ['closed', 1],
    ],
    isNoted: false,
  },
  {
    name: 'a window that stands still with the page that was loaded anew',
    steps: [
      ['hide', 1],
      ['show', 0],
      ['silent', 11],
    ],
    isNoted: true,
  },
])('$name is noted: $isNoted', async ({ steps, isNoted }) => {
  expect(await noteAfter(steps)).toBe(isNoted)
})
