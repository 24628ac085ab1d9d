import type { XEvent } from 'x11'
import type { HeldKeys } from '../NativeDesktop'
import { followWindowsOf } from './followNewWindows'
import { ask, FREE, type XDisplay } from './XDisplay'

const ANY_KEY = 0
const ANY_MODIFIER = 0x8000

/**
 * Until a window's page is painted, its keys are the browser's: Ctrl+N opens a window for the web, and a title that is
 * typed next is searched for there. So the keys of the browser's windows are kept here until they are given or taken.
 * `display` has to be a connection for this alone.
 */
export function holdKeys(display: XDisplay, browser: number): HeldKeys {
  const { client } = display
  const held: XEvent[] = []

  client.on('event', event => void (/^Key(?:Press|Release)$/.test(event.name) && held.push(event)))
  const { windows, stop } = followWindowsOf(display, browser, window =>
    client.GrabKey(window, 0, ANY_MODIFIER, ANY_KEY, FREE, FREE, () => true),
  )

  async function give(): Promise<void> {
    stop()
    // What is typed from here on waits at the server, so that it cannot overtake what is held. Some of the browser's
    // windows are never shown, and the server refuses this for them.
    await display.freezeKeys().catch(() => {})
    // The server hands out what waited there before it forgets these, and the first key would go down with them.
    for (const window of windows) client.UngrabKey(window, ANY_KEY, ANY_MODIFIER)
    const focus = await display.focusedWindow()
    // The browser's small windows come and go meanwhile.
    for (const { wid, rawData } of held) display.sendKey(windows.has(focus) ? focus : wid, rawData)
    // With the connection everything that it holds goes free.
    display.close()
  }

  async function take(): Promise<Uint8Array[]> {
    const modifiers = (await ask<number[][]>(answer => client.GetModifierMapping(answer))).flat()
    display.close()
    const isTyped = held.some(({ name, keycode }) => name === 'KeyPress' && !modifiers.includes(keycode!))
    return isTyped ? held.map(({ rawData }) => rawData) : []
  }

  return { give, take }
}
