import { inject, nextTick, watch, type ShallowRef } from 'vue'
import type { EditorHandle } from '@/editor/EditorHandle'
import { findWordsInLine } from '@/editor/find/findWordsInLine'
import { scrollIntoMiddle } from '@/editor/scrollIntoMiddle'
import { TabInjectionKeys } from '@/shell/tabs/injectionKeys'

const SCROLL_DURATION = 250
const SHOW_DELAY = 400

/** A page that was found by words in its text opens at them. */
export function useSearchMatch(editor: Readonly<ShallowRef<EditorHandle | null>>): void {
  const tabData = inject(TabInjectionKeys.TAB_DATA)!
  const updateTabData = inject(TabInjectionKeys.UPDATE_TAB_DATA)!

  async function showMatch(terms: readonly string[]): Promise<void> {
    await nextTick()
    const shown = editor.value?.editorInstance
    const words = shown ? findWordsInLine(shown.state.doc, terms) : []
    if (!shown || !words[0]) return

    updateTabData({ found: null })
    const { from } = words[0]
    const { doc, selection } = shown.state
    const measure = () => shown.view.coordsAtPos(Math.min(from, shown.state.doc.content.size))
    scrollIntoMiddle(shown.view.dom, SCROLL_DURATION, () => {}, measure)
    setTimeout(() => {
      // The person has begun to write, and must not be led elsewhere.
      if (shown.isDestroyed || shown.state.doc !== doc || !shown.state.selection.eq(selection)) return
      shown.commands.showFound(words)
    }, SHOW_DELAY)
  }

  watch(
    [() => tabData.value.found, () => editor.value?.editor],
    ([found, isThere]) => {
      if (found && isThere) void showMatch(found as string[])
    },
    { flush: 'post' },
  )
}
