import { inject, nextTick, onBeforeUnmount, watch, type ComputedRef, type ShallowRef } from 'vue'
import type { EditorHandle } from '@/editor/EditorHandle'
import { useServices } from '@/services'
import type { Document } from '@/shared/records'
import { TabInjectionKeys } from '@/shell/tabs/injectionKeys'
import { caretOf } from '@/shell/tabs/scrollPositions'
import { isNameless } from '@/shell/tabs/tabTitle'
import { useDocumentStore } from '@/store'
import { mayTakeFocus } from '@/ui/focus/writing'

type PageEditor = Readonly<ShallowRef<EditorHandle | null>>

/** Decides where the caret goes: when a page is opened, and when the title or a task sends it here. */
export function useFocusOnOpen(editor: PageEditor, page: ComputedRef<Document>, focusTab: () => void): void {
  const { events } = useServices()
  const tabId = inject(TabInjectionKeys.TAB_ID)!
  const isActive = inject(TabInjectionKeys.IS_ACTIVE)!
  const tabData = inject(TabInjectionKeys.TAB_DATA)!
  const getScrollPosition = inject(TabInjectionKeys.GET_SCROLL_POSITION)!
  const updateTabData = inject(TabInjectionKeys.UPDATE_TAB_DATA)!

  /** False when the person is writing elsewhere by now, and must go on there. */
  function isFree(): boolean {
    const text = editor.value?.editorInstance?.view.dom
    return isActive.value && text !== undefined && mayTakeFocus(text)
  }

  /** Gives an opened page the caret. One that was left scrolled, or with the caret in its text, is shown as it was. */
  function smartFocus(): void {
    if (!isFree() || getScrollPosition(caretOf(page.value.id))) return
    focusTab()
    // A page with a name gets the caret into its text. In the title, the next letters would change the name and its
    // file.
    if (isNameless(page.value)) events.emit(`focus-title-${tabId}`, 'end')
    else if (!tabData.value.focus) editor.value?.editor?.utils.offerFocus('start')
  }

  /** A task is asked for when its page is opened, and again while the page is open. */
  watch(
    [() => tabData.value.focus, () => editor.value?.editor],
    async ([taskId, isThere]) => {
      if (typeof taskId !== 'string' || !isThere) return
      updateTabData({ focus: null })
      await nextTick()
      if (isFree()) editor.value?.focusTask(taskId)
    },
    { flush: 'post' },
  )

  const stops = [
    events.on(`smart-focus-${tabId}`, smartFocus),
    events.on(`title-keydown-${tabId}`, ({ key }) => editor.value?.focusEditor(key === 'Enter' ? 'above' : 'start')),
    events.on(`page-restore-${tabId}`, () =>
      editor.value?.clearHistory(useDocumentStore().byId(page.value.id)?.content ?? ''),
    ),
  ]
  onBeforeUnmount(() => stops.forEach(stop => stop()))
}
