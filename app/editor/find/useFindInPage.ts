import type { Editor } from '@tiptap/core'
import { inject, onBeforeUnmount, watch, type ShallowRef } from 'vue'
import { useServices } from '@/services'
import { TabInjectionKeys } from '@/shell/tabs/injectionKeys'
import type { EditorController } from '../EditorController'
import { isInSight } from '../keyboard/KeysInSight'
import { shownText } from './findMatches'
import { searchStateOf } from './Search'
import { showLitWord } from './showLitWord'
import { closedFind, useFindState } from './useFindState'

/** Connects the search bar with the editor: searches, selects the next match and reports the number of matches. */
export function useFindInPage(controller: ShallowRef<EditorController | null>, pageId: () => string | null) {
  const { events } = useServices()
  const { find, changeFind, findEvent } = useFindState()
  const isInTab = inject(TabInjectionKeys.TAB_ID, null) !== null

  function markWords(editor: Editor): void {
    editor.commands.setSearchTerm(find.value.searchOpen ? find.value.searchTerm : '')
  }

  function updateSearch(editor: Editor): void {
    markWords(editor)
    showSelected(editor)
  }

  function step(editor: Editor, command: 'selectNextResult' | 'selectPrevResult'): void {
    if (!find.value.searchOpen) return
    editor.commands[command]()
    showSelected(editor)
  }

  function showSelected({ state, view }: Editor): void {
    if (!find.value.searchOpen) return
    changeFind({ selectedNodePosition: searchStateOf(state).selected ?? null })
    showLitWord(view)
  }

  function searchForSelection({ state: { doc, selection } }: Editor): void {
    if (selection.empty) return
    changeFind({ searchTerm: doc.textBetween(selection.from, selection.to, ' ', shownText).trim() })
  }

  function focusSelectedResult(editor: Editor): void {
    const { selected } = searchStateOf(editor.state)
    if (!selected) return controller.value?.utils.focusEditor(controller.value.lastFocusPosition || 'start')
    editor.commands.showFound([selected])
    editor.view.focus()
    // It stays in sight while pictures load, but nobody who has read on is led back.
    if (isInSight(editor.view)) showLitWord(editor.view)
  }

  function closeSearch(editor: Editor): void {
    editor.commands.setSearchTerm('')
    changeFind({ ...closedFind })
  }

  /** Called after every change, since typing can add and remove matches. */
  function tellResults({ state }: Editor): void {
    if (!find.value.searchOpen) return
    const { results, selected } = searchStateOf(state)
    const searchCurrentIndex = selected ? results.indexOf(selected) + 1 : 0
    if (find.value.searchResultsAmount === results.length && find.value.searchCurrentIndex === searchCurrentIndex)
      return
    changeFind({ searchResultsAmount: results.length, searchCurrentIndex })
  }

  const withEditor = (act: (editor: Editor) => void) => () => void (controller.value && act(controller.value.editor))
  const stops = [
    events.on(findEvent('termUpdated'), withEditor(updateSearch)),
    events.on(
      findEvent('nextResult'),
      withEditor(editor => step(editor, 'selectNextResult')),
    ),
    events.on(
      findEvent('prevResult'),
      withEditor(editor => step(editor, 'selectPrevResult')),
    ),
    events.on(findEvent('focusSelected'), withEditor(focusSelectedResult)),
    events.on(findEvent('searchOpen'), withEditor(searchForSelection)),
    events.on(findEvent('searchClose'), withEditor(closeSearch)),
  ]
  // The bar can already be open when the tab is shown again or changes to another day. A page that comes back can still
  // show what was searched in another tab.
  watch(
    [controller, pageId],
    ([shown], [former]) => {
      if (!shown || !(find.value.searchOpen || searchStateOf(shown.editor.state).searchTerm)) return
      markWords(shown.editor)
      // Another day is searched like the one before. Whoever comes back to a page reads on where they were.
      if (former) showSelected(shown.editor)
    },
    { flush: 'post' },
  )

  onBeforeUnmount(() => {
    for (const stop of stops) stop()
    if (!isInTab) changeFind({ searchOpen: false })
  })
  return { tellResults }
}
