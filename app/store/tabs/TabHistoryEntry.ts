import type { Tab } from '@/shared/records'

/** One step that the back and forward buttons can undo and redo. Its operations add no steps of their own. */
export interface TabHistoryEntry {
  name: string
  /**
   * `forward` also runs when the person steps back onto this entry. For steps such as "this tab is active", which say
   * how things are and not what has changed.
   */
  shouldCallForward: boolean
  tab?: Tab
  forward?: () => unknown
  backward?: () => unknown
}
