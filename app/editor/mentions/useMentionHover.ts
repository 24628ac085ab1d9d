import { watch, type Ref } from 'vue'
import { useHoverCard } from '@/ui/dropdown/useHoverCard'
import type { ShownContent } from '@/ui/shownComponent'

const SELECTED_DELAY = 250

interface HoveredMention {
  element: Readonly<Ref<HTMLElement | null>>
  isSelected: () => boolean
  /** Null or undefined if no card should be shown. */
  card(): Pick<ShownContent, 'component' | 'bind'> | null | undefined
  open: () => void
}

/** Shows the card of a mention while the pointer rests on it or it is selected. */
export function useMentionHover(mention: HoveredMention) {
  const { openAfter, ...hoverCard } = useHoverCard(`mention-preview-${crypto.randomUUID()}`, () => {
    const card = mention.card()
    const parent = mention.element.value
    return card && parent?.checkVisibility() ? { ...card, parent, on: { click: mention.open } } : null
  })
  watch(mention.isSelected, isSelected => (isSelected ? openAfter(SELECTED_DELAY) : hoverCard.close()))
  return hoverCard
}
