import { inject, nextTick, watch, type ShallowRef } from 'vue'
import type { EditorHandle } from '@/editor/EditorHandle'
import { scrollIntoMiddle } from '@/editor/scrollIntoMiddle'
import { TabInjectionKeys } from '@/shell/tabs/injectionKeys'

const SCROLL_DURATION = 250
const SELECT_DELAY = 400

/** A page that was found by a word in its text opens at that word. */
export function useSearchMatch(editor: Readonly<ShallowRef<EditorHandle | null>>): void {
  const tabData = inject(TabInjectionKeys.TAB_DATA)!
  const updateTabData = inject(TabInjectionKeys.UPDATE_TAB_DATA)!

  async function showMatch(match: Record<string, string[]>): Promise<void> {
    const term = Object.keys(match).find(word => match[word]?.includes('content'))
    await nextTick()
    const controller = editor.value?.editor
    const position = term ? controller?.utils.findTextPosition(term.toLowerCase()) : null
    if (!term || !controller || position === null || position === undefined) return

    updateTabData({ match: null })
    const { node } = controller.editor.view.domAtPos(position)
    const element = node instanceof Element ? node : node.parentElement
    if (!element) return
    scrollIntoMiddle(element, SCROLL_DURATION, () => {})
    setTimeout(() => {
      if (controller.editor.isDestroyed) return
      controller.editor.commands.setTextSelection({ from: position, to: position + term.length })
    }, SELECT_DELAY)
  }

  watch(
    [() => tabData.value.match, () => editor.value?.editor],
    ([match, isThere]) => {
      if (match && isThere) void showMatch(match as Record<string, string[]>)
    },
    { flush: 'post' },
  )
}
