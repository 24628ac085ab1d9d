import type { Tab } from '@/shared/records'

/** One step that the back and forward buttons can undo and redo. Its operations add no steps of their own. */
export interface TabHistoryEntry {
  name: string
  /** The step establishes a state, so it runs again when the user steps back onto it. */
  shouldCallForward: boolean
  tab?: Tab
  forward?: () => unknown
  backward?: () => unknown
}
