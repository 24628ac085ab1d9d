import { computed, inject } from 'vue'
import type { Range } from '@tiptap/core'
import { TabInjectionKeys } from '@/shell/tabs/injectionKeys'
import { useDocumentSearchStore } from '@/store'

export interface FindState {
  searchOpen: boolean
  /** Whether the text field of the bar should take the focus. */
  searchFocus: boolean
  searchTerm: string
  searchResultsAmount: number
  /** The number of the selected match, from 1. */
  searchCurrentIndex: number
  selectedNodePosition: Range | null
}

export const closedFind: FindState = {
  searchOpen: false,
  searchFocus: false,
  searchTerm: '',
  searchResultsAmount: 0,
  searchCurrentIndex: 0,
  selectedNodePosition: null,
}

type FindEvent = 'termUpdated' | 'nextResult' | 'prevResult' | 'focusSelected' | 'searchOpen' | 'searchClose'

/** The state that the search bar and its editor share. In a tab it is stored with the tab, otherwise in the store. */
export function useFindState() {
  const tabId = inject(TabInjectionKeys.TAB_ID, null)
  const tabData = inject(TabInjectionKeys.TAB_DATA, null)
  const updateTabData = inject(TabInjectionKeys.UPDATE_TAB_DATA, null)
  return {
    find: computed((): FindState => (tabData ? { ...closedFind, ...tabData.value } : readStore())),
    changeFind: (change: Partial<FindState>) => (updateTabData ?? writeStore)(change),
    findEvent: (name: FindEvent): `documentSearch:${string}` => `documentSearch:${name}${tabId ? `:${tabId}` : ''}`,
  }
}

function readStore(): FindState {
  const store = useDocumentSearchStore()
  return {
    searchOpen: store.isOpen,
    searchFocus: store.shouldFocus,
    searchTerm: store.term ?? '',
    searchResultsAmount: store.numResults,
    searchCurrentIndex: store.currentIndex,
    selectedNodePosition: store.selectedNodePosition,
  }
}

function writeStore(change: Partial<FindState>): void {
  const store = useDocumentSearchStore()
  if (change.searchOpen === false) store.close()
  if (change.searchFocus === false) store.unfocus()
  if (change.searchTerm !== undefined) store.setTerm(change.searchTerm.trim())
  if (change.searchResultsAmount !== undefined) store.setNumResults(change.searchResultsAmount)
  if (change.searchCurrentIndex !== undefined) store.setCurrentIndex(change.searchCurrentIndex)
  if (change.selectedNodePosition) store.setSelectedNodePosition(change.selectedNodePosition)
}
