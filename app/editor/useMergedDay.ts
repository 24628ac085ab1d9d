import { nextTick, watch, type Ref } from 'vue'
import type { Document } from '@/shared/records'
import type { EditorHandle } from './EditorHandle'

/** The page of a day is merged into another device's by joining its end, and whoever is typing goes on there. */
export function useMergedDay(editor: Readonly<Ref<EditorHandle | null>>, shownPage: () => Document | null): void {
  watch(shownPage, async (page, former) => {
    const shown = editor.value?.editor
    if (!page?.dailyDoc || page.id === former?.id || page.dailyDoc !== former?.dailyDoc || !shown?.focus.isInUse) return
    const { doc, selection } = shown.editor.state
    await nextTick()
    const size = editor.value?.editorInstance?.state.doc.content.size ?? 0
    editor.value?.focusEditor(Math.max(1, size - (doc.content.size - selection.from)))
  })
}
