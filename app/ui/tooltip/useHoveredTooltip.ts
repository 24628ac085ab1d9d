import { onBeforeUnmount, onMounted, shallowRef } from 'vue'
import { tooltipAttribute } from './tooltipMarkup'

const showDelay = 300
const hideDelay = 20
/** Within this time after one tooltip the next one needs no rest of the pointer. */
const stillReading = 400

function markedElement(target: EventTarget | null): HTMLElement | null {
  return target instanceof Element ? target.closest<HTMLElement>(`[${tooltipAttribute}]`) : null
}

/** The element whose tooltip is to be seen: under a resting pointer, or focused with the keyboard. */
export function useHoveredTooltip() {
  const shown = shallowRef<HTMLElement | null>(null)
  let wanted: HTMLElement | null = null
  let timer: ReturnType<typeof setTimeout> | undefined
  let lastHidden = 0

  function want(element: HTMLElement | null): void {
    if (element === wanted) return
    wanted = element
    clearTimeout(timer)
    const isReading = shown.value !== null || performance.now() - lastHidden < stillReading
    const delay = element ? (isReading ? 0 : Number(element.dataset.tooltipDelay ?? showDelay)) : hideDelay
    timer = setTimeout(show, delay, element)
  }

  function show(element: HTMLElement | null): void {
    if (shown.value && !element) lastHidden = performance.now()
    shown.value = element?.isConnected ? element : null
  }

  function hide(): void {
    clearTimeout(timer)
    shown.value = null
  }

  const listeners: [string, (event: Event) => void][] = [
    ['pointerover', event => (event as PointerEvent).pointerType !== 'touch' && want(markedElement(event.target))],
    ['focusin', event => (event.target as Element).matches(':focus-visible') && want(markedElement(event.target))],
    ['focusout', () => want(null)],
    ['pointerdown', hide],
    ['keydown', hide],
    ['scroll', hide],
  ]
  onMounted(() => {
    for (const [kind, listener] of listeners)
      document.addEventListener(kind, listener, { capture: true, passive: true })
  })
  onBeforeUnmount(() => {
    for (const [kind, listener] of listeners) document.removeEventListener(kind, listener, { capture: true })
    clearTimeout(timer)
  })

  return shown
}
