import { inject, nextTick, watch, type ShallowRef } from 'vue'
import type { EditorHandle } from '@/editor/EditorHandle'
import { showFoundWords } from '@/editor/find/showFoundWords'
import { TabInjectionKeys } from '@/shell/tabs/injectionKeys'
import { mayTakeFocus } from '@/ui/focus/writing'

/** A page that was found by words in its text opens at them. */
export function useSearchMatch(editor: Readonly<ShallowRef<EditorHandle | null>>): void {
  const tabData = inject(TabInjectionKeys.TAB_DATA)!
  const updateTabData = inject(TabInjectionKeys.UPDATE_TAB_DATA)!

  async function showMatch(terms: readonly string[]): Promise<void> {
    await nextTick()
    const shown = editor.value?.editor
    if (!shown || !showFoundWords(shown.editor, terms)) return
    shown.utils.keepCaret()
    updateTabData({ found: null })
    const { view } = shown.editor
    if (mayTakeFocus(view.dom)) view.focus()
  }

  watch(
    [() => tabData.value.found, () => editor.value?.editor],
    ([found, isThere]) => {
      if (found && isThere) void showMatch(found as string[])
    },
    { flush: 'post' },
  )
}
