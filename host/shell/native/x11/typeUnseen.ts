import { followWindowsOf } from './followNewWindows'
import type { XDisplay } from './XDisplay'

const FOCUS_IN = 9
const FOCUS_CHANGE = 1 << 21

/**
 * Moves the browser's new window away before it is shown. The answered function types the keys there, although another
 * program has the focus. `display` has to be a connection for this alone.
 */
export function typeUnseen(display: XDisplay, browser: number, keys: Uint8Array[]): () => Promise<void> {
  const { client } = display
  const { windows, stop } = followWindowsOf(display, browser, window => display.moveAway(window))

  return async () => {
    stop()
    for (const window of windows) {
      const focus = Buffer.alloc(32)
      focus[0] = FOCUS_IN
      focus.writeUInt32LE(window, 4)
      client.SendEvent(window, 0, FOCUS_CHANGE, focus)
      for (const key of keys) display.sendKey(window, Buffer.from(key))
    }
    // Before the connection ends, the server has to have all that.
    await display.focusedWindow()
    display.close()
  }
}
