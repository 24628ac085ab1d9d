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
      let timer: ReturnType<typeof setTimeout> | undefined

      function start(event: Event): void {
        const isOtherButton = event instanceof MouseEvent && event.button !== 0
        if (timer !== undefined || isOtherButton) return
        element.classList.add('active')
        if (modifiers.hapticstart) haptics.light()
        timer = setTimeout(() => {
          if (modifiers.hapticend) haptics.medium()
          onPressed(event)
        }, PRESS_TIME)
      }

      function end(): void {
        clearTimeout(timer)
        timer = undefined
        element.classList.remove('active')
      }

      for (const name of ['mousedown', 'touchstart']) element.addEventListener(name, start, { passive: true })
      for (const name of ['click', 'mouseout', 'touchend', 'touchcancel']) element.addEventListener(name, end)
    },
  }
}
