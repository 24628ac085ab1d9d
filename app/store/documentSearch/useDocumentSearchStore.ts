import { defineStore } from 'pinia'
import { ref } from 'vue'

export interface NodePosition {
  from: number
  to: number
}

/** The search within a page whose editor is not in a tab; a tab keeps the same in its own data. */
export const useDocumentSearchStore = defineStore('documentSearch', () => {
  const isOpen = ref(false)
  const term = ref<string | null>(null)
  const numResults = ref(0)
  /** Counts from 1; 0 without a match. */
  const currentIndex = ref(0)
  const selectedNodePosition = ref<NodePosition>({ from: 0, to: 0 })
  const shouldFocus = ref(false)

  function open(): void {
    isOpen.value = true
    shouldFocus.value = true
  }
  function close(): void {
    if (!isOpen.value) return
    isOpen.value = false
    term.value = null
  }
  function unfocus(): void {
    shouldFocus.value = false
  }

  function setTerm(text: string | null): void {
    term.value = text
  }
  function setNumResults(count: number): void {
    numResults.value = count
  }
  function setCurrentIndex(index: number): void {
    currentIndex.value = index
  }
  function setSelectedNodePosition(position: NodePosition): void {
    selectedNodePosition.value = position
  }

  return {
    isOpen,
    term,
    numResults,
    currentIndex,
    selectedNodePosition,
    shouldFocus,
    open,
    close,
    unfocus,
    setTerm,
    setNumResults,
    setCurrentIndex,
    setSelectedNodePosition,
  }
})
