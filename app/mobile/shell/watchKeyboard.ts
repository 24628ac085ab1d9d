import type { AppEventBus } from '@/bus/AppEventBus'
import type { NativeEvents } from '@/shared/NativeShell'

/** Pixels. A browser's own bars come and go too, but are lower than this. */
const LOWEST_KEYBOARD = 150

/** Tells when the keyboard comes and goes. A browser only tells that less of the page is in sight. */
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
      // In some browsers the window keeps its height and the keyboard covers a part of it.
      const covered = document.documentElement.clientHeight - height
      events.emit('keyboardWillShow', { keyboardHeight: covered > LOWEST_KEYBOARD ? covered : whole.height - height })
      events.emit('keyboardDidShow')
    } else if (wasOpen) {
      events.emit('keyboardWillHide')
      events.emit('keyboardDidHide')
    }
  })
}
