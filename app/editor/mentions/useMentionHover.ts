import { onBeforeUnmount, shallowRef, watch, type Ref } from 'vue'
import { useServices } from '@/services'
import type { ShownContent } from '@/ui/shownComponent'

const OPEN_DELAY = 500
const SELECTED_DELAY = 250
const CLOSE_DELAY = 150

interface HoveredMention {
  element: Readonly<Ref<HTMLElement | null>>
  isSelected: () => boolean
  /** Nothing while there is to be no card. */
  card(): Pick<ShownContent, 'component' | 'bind'> | null | undefined
  open: () => void
}

/** Shows the card of a mention on which the pointer or the selection rests. */
export function useMentionHover(mention: HoveredMention) {
  const { dropdown } = useServices()
  const name = `mention-preview-${crypto.randomUUID()}`
  const previewOpen = shallowRef(false)
  let timer = 0

  function stay(): void {
    clearTimeout(timer)
  }

  function wait(delay: number, act: () => void): void {
    stay()
    timer = window.setTimeout(act, delay)
  }

  function openPreview(): void {
    const card = mention.card()
    if (!card || previewOpen.value || !mention.element.value?.checkVisibility()) return
    dropdown.show({
      ...card,
      name,
      parent: mention.element.value,
      backdrop: false,
      retainFocus: true,
      animate: true,
      on: { enter: stay, leave: mouseleave, click: mention.open },
      onClose: () => (previewOpen.value = false),
    })
    previewOpen.value = true
  }

  function close(): void {
    stay()
    if (previewOpen.value) dropdown.hide(name)
  }

  /** With a button held down, text is being selected. */
  function mousemove({ buttons }: MouseEvent): void {
    if (previewOpen.value || buttons) stay()
    else wait(OPEN_DELAY, openPreview)
  }

  function mouseleave(): void {
    wait(CLOSE_DELAY, close)
  }

  watch(mention.isSelected, isSelected => (isSelected ? wait(SELECTED_DELAY, openPreview) : close()))
  onBeforeUnmount(close)
  return { previewOpen, close, hoverListeners: { mousemove, mouseleave } }
}
