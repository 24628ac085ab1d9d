import { setTimeout as wait } from 'node:timers/promises'
import { ask, type XDisplay } from './XDisplay'

const [FROZEN, FREE] = [0, 1]

/** Milliseconds. */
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
  let latest = Date.now() + LONGEST_FLASH
  try {
    // Another one may hold the keyboard while a key is down.
    while ((await grab()) !== 0 && Date.now() < latest) await wait(PAUSE)
    const owner = await focus()
    await flash()
    latest = Date.now() + LONGEST_FLASH
    while ((await focus()) === owner && Date.now() < latest) await wait(PAUSE)
    while ((await focus()) !== owner && Date.now() < latest) await wait(PAUSE)
  } finally {
    // With the connection everything that it holds goes free.
    display.close()
  }
}
