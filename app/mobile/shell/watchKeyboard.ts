import type { AppEventBus } from '@/bus/AppEventBus'
import type { NativeEvents } from '@/shared/NativeShell'

/** The bars of a browser come and go too, and are lower than this. */
const LOWEST_KEYBOARD = 150

/** A browser tells nothing of the keyboard but that less of the page is in sight. */
export function watchKeyboard(events: AppEventBus<NativeEvents>): void {
  const viewport = window.visualViewport
  if (!viewport) return
  let whole = { width: innerWidth, height: innerHeight }
  let isOpen = false

  viewport.addEventListener('resize', () => {
    const height = Math.round(viewport.height * viewport.scale)
    if (innerWidth !== whole.width || height > whole.height) whole = { width: innerWidth, height: innerHeight }

    const wasOpen = isOpen
    isOpen = whole.height - height > LOWEST_KEYBOARD
    if (isOpen) {
      // Where the window keeps its height, that is what the keyboard is measured against.
      const covered = document.documentElement.clientHeight - height
      events.emit('keyboardWillShow', { keyboardHeight: covered > LOWEST_KEYBOARD ? covered : whole.height - height })
      events.emit('keyboardDidShow')
    } else if (wasOpen) {
      events.emit('keyboardWillHide')
      events.emit('keyboardDidHide')
    }
  })
}
