import { inject, nextTick, watch, type Ref } from 'vue'
import type { Document } from '@/shared/records'
import { TabInjectionKeys } from '@/shell/tabs/injectionKeys'
import { caretOf } from '@/shell/tabs/scrollPositions'
import type { EditorHandle } from './EditorHandle'

/**
 * Two devices that were apart can each make a page for the same day. When they meet, one page gets both texts and the
 * other goes. If somebody is writing in the one that goes, the caret moves to the remaining page, at the same distance
 * from the end. In a page without a word it has yet to find its place, and comes to the start.
 */
export function useMergedDay(editor: Readonly<Ref<EditorHandle | null>>, shownPage: () => Document | null): void {
  const setScrollPosition = inject(TabInjectionKeys.SET_SCROLL_POSITION, null)

  watch(shownPage, async (page, former) => {
    const shown = editor.value?.editor
    if (!page?.dailyDoc || page.id === former?.id || page.dailyDoc !== former?.dailyDoc || !shown?.focus.isInUse) return
    const { doc, selection } = shown.editor.state
    await nextTick()
    if (!doc.textContent) return editor.value?.focusEditor('start')
    const size = editor.value?.editorInstance?.state.doc.content.size ?? 0
    const position = Math.max(1, size - (doc.content.size - selection.from))
    editor.value?.focusEditor(position)
    // Its editor is too new to report that.
    setScrollPosition?.(position, caretOf(page.id))
  })
}
