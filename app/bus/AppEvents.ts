import type { Content } from '@tiptap/core'
import type { WorkerEvents } from '@/shared/bus/requests/window'

interface Point {
  pageX: number
  pageY: number
}

/** The events of the window, and what their listeners get. Some end with the id of the tab, group or page they mean. */
export interface AppEvents extends WorkerEvents {
  // Editors

  /** Asks for what an editor holds back, of one page or of all. Answered before `emit` returns. */
  'editor:flush': [pageId?: string]
  'editor:focus': [position?: number]
  'editor:blur': []
  'editor:isFocused': []
  'editor:isBlurred': []
  'editor:focus-mobile': [target?: MouseEvent | 'start' | 'end']
  'editor:scroll-mobile': [tap: MouseEvent]
  /** A task was changed elsewhere: the editor of its page writes it. */
  [taskOfPage: `editor:${string}:update-task`]: [task: { id: string }]
  [groupId: `assistant:summary-${string}`]: []
  [groupId: `assistant:mermaid-${string}`]: []
  [findInTab: `documentSearch:${string}`]: []
  'mermaid:enter': []
  'heading:click': [heading: { id: string }]
  [taskId: `task-mobile-dropdown-${string}`]: []

  // Editors answer these for a worker that asks. The window itself sends none of them.

  'editor:add-entity-start': [content: Content]
  'editor:clear-history': []
  'editor:delete-entity': [blockId: string]
  'editor:tab-group-blur': []
  [tabId: `page-restore-${string}`]: []

  // Tabs

  'tab:opened': []
  [tabId: `smart-focus-${string}`]: []
  [tabId: `focus-title-${string}`]: [end: 'start' | 'end']
  [tabId: `title-keydown-${string}`]: [key: KeyboardEvent]
  [tabId: `toggle-panel-${string}`]: [request: { panel: string; data?: { id: string } | null; source?: string }]

  // Window

  'open-search': [request?: { includeInteractions?: boolean; text?: string; source?: string }]
  'open-full-search': [request?: { query?: string; type?: string }]
  'dropdown-button-hover': [row: Element | null]
  'sidebar:dragstart': [pointer: Point]
  'sidebar:rename': [entryId: string]
  'review-dropdown-open': []
  [tabId: `${string}-calendar-date-changed`]: [day: Date]
  'new-day': []
  refreshLocalEvents: []
  'app:resume': []
}
