import { onBeforeUnmount, shallowRef } from 'vue'
import { useServices } from '@/services'
import type { DropdownOptions } from './DropdownService'

const OPEN_DELAY = 500
const CLOSE_DELAY = 150

/**
 * Shows a card when the pointer rests on something, for as long as it stays on one of the two and nobody writes. `cardAt`
 * tells nothing where there is to be none.
 */
export function useHoverCard(name: string, cardAt: (x: number, y: number) => DropdownOptions | null | undefined) {
  const { dropdown } = useServices()
  const previewOpen = shallowRef(false)
  let timer = 0

  function stay(): void {
    clearTimeout(timer)
  }

  function wait(delay: number, act: () => void): void {
    stay()
    timer = window.setTimeout(act, delay)
  }

  function open(x = 0, y = 0): void {
    const card = previewOpen.value ? null : cardAt(x, y)
    if (!card) return
    dropdown.show({
      ...card,
      name,
      backdrop: false,
      retainFocus: true,
      animate: true,
      on: { ...card.on, enter: stay, leave: mouseleave },
      onClose() {
        previewOpen.value = false
        window.removeEventListener('beforeinput', close)
      },
    })
    previewOpen.value = true
    window.addEventListener('beforeinput', close)
  }

  function close(): void {
    stay()
    if (previewOpen.value) dropdown.hide(name)
  }

  /** With a button held down, text is being selected. */
  function mousemove({ clientX, clientY, buttons }: MouseEvent): void {
    if (previewOpen.value || buttons) stay()
    else wait(OPEN_DELAY, () => open(clientX, clientY))
  }

  function mouseleave(): void {
    wait(CLOSE_DELAY, close)
  }

  onBeforeUnmount(close)
  return {
    previewOpen,
    openAfter: (delay: number) => wait(delay, open),
    close,
    hoverListeners: { mousemove, mouseleave },
  }
}
