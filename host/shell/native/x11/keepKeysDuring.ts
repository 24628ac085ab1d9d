import { setTimeout as wait } from 'node:timers/promises'
import { ask, type XDisplay } from './XDisplay'

const [FROZEN, FREE] = [0, 1]

/** Milliseconds. */
const LONGEST_OPENING = 500
const LONGEST_FLASH = 1000
const PAUSE = 5

/**
 * Does something that opens a window, which closes at once. What is typed meanwhile waits at the X server, and goes to the
 * window that had the focus before. `display` has to be a connection for this alone.
 */
export async function keepKeysDuring(display: XDisplay, flash: () => Promise<void>): Promise<void> {
  const { client, root } = display
  const focus = async () => (await ask<{ focus: number }>(answer => client.GetInputFocus(answer))).focus
  const grab = () => ask<number>(answer => client.GrabKeyboard(root, 0, 0, FREE, FROZEN, answer))
  const waitWhile = async (isSo: () => Promise<boolean>, longest: number) => {
    for (const latest = Date.now() + longest; (await isSo()) && Date.now() < latest;) await wait(PAUSE)
  }
  try {
    // Another one may hold the keyboard while a key is down.
    await waitWhile(async () => (await grab()) !== 0, LONGEST_FLASH)
    const owner = await focus()
    await flash()
    await waitWhile(async () => (await focus()) === owner, LONGEST_OPENING)
    await waitWhile(async () => (await focus()) !== owner, LONGEST_FLASH)
  } finally {
    // With the connection everything that it holds goes free.
    display.close()
  }
}
