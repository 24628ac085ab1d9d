import { setTimeout as wait } from 'node:timers/promises'
import type { XDisplay } from './XDisplay'

/** Milliseconds. */
const LONGEST_OPENING = 500
const LONGEST_FLASH = 1000
const PAUSE = 5

/**
 * Does something that opens a window, which closes at once. What is typed meanwhile waits at the X server, and goes to the
 * window that had the focus before. `display` has to be a connection for this alone.
 */
export async function keepKeysDuring(display: XDisplay, flash: () => Promise<void>): Promise<void> {
  const waitWhile = async (isSo: () => Promise<boolean>, longest: number) => {
    for (const latest = Date.now() + longest; (await isSo()) && Date.now() < latest;) await wait(PAUSE)
  }
  try {
    // Another one may hold the keyboard while a key is down.
    await waitWhile(async () => !(await display.freezeKeys()), LONGEST_FLASH)
    const owner = await display.focusedWindow()
    await flash()
    await waitWhile(async () => (await display.focusedWindow()) === owner, LONGEST_OPENING)
    await waitWhile(async () => (await display.focusedWindow()) !== owner, LONGEST_FLASH)
  } finally {
    // With the connection everything that it holds goes free.
    display.close()
  }
}
