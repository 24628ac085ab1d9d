import type { Directive } from 'vue'
import type { Haptics } from './createHaptics'

type PressListener = (event: Event) => void

const PRESS_TIME = 500

/** The directive `v-longpress.hapticstart.hapticend="open"`. */
export function createLongpress(haptics: Haptics): Directive<HTMLElement, PressListener, 'hapticstart' | 'hapticend'> {
  return {
    mounted(element, { value: onPressed, modifiers }) {
      if (typeof onPressed !== 'function') {
        console.warn(`Expect a function, got ${String(onPressed)}`)
        return
      }
      let hasFired = false
      let timer: ReturnType<typeof setTimeout> | undefined

      function start(event: Event): void {
        const isOtherButton = event instanceof MouseEvent && event.button !== 0
        if (timer !== undefined || isOtherButton) return
        hasFired = false
        element.classList.add('active')
        if (modifiers.hapticstart) haptics.light()
        timer = setTimeout(() => {
          hasFired = true
          if (modifiers.hapticend) haptics.medium()
          onPressed(event)
        }, PRESS_TIME)
      }

      function end(event: Event): void {
        // Letting go would be a tap, on the element or on what has opened above it.
        if (hasFired && event.type === 'touchend' && event.cancelable) event.preventDefault()
        clearTimeout(timer)
        timer = undefined
        element.classList.remove('active')
      }

      for (const name of ['mousedown', 'touchstart']) element.addEventListener(name, start, { passive: true })
      // A finger that begins to scroll is told as a cancelled pointer.
      for (const name of ['click', 'mouseout', 'touchend', 'touchcancel', 'pointercancel'])
        element.addEventListener(name, end)
      element.addEventListener('contextmenu', event => event.preventDefault())
    },
  }
}
