import type { OperatingSystem, Platform } from '@/shared/config'

/** The part of the window in which a key counts: "overview" is My Day, "view" a list of pages. */
export type ShortcutNamespace =
  | 'always-active'
  | 'editor-inactive'
  | 'modal'
  | 'context-menu'
  | 'dropdown'
  | 'review-panel'
  | 'app-panel'
  | 'header'
  | 'sidebar'
  | 'view'
  | 'overview'
  | 'jira'
  | 'linear'

/** The groups in which the settings list what can be changed. */
export type KeybindCategory = 'system-shortcuts' | 'navigation' | 'create' | 'core' | 'calendar' | 'tasks'

export interface Keybind {
  /** Key names joined by "+"; a list binds each of its texts, the empty text none. */
  keybind: string | string[]
  /** Names joined by "&" must all be switched on; of a list, one entry is enough. */
  namespace: string | string[]
  category: KeybindCategory
  /** Whether the settings list it. */
  configurable: boolean
  /** Asked at the moment of the press: false leaves the keys to another action. */
  condition?: () => boolean
  notAllowed?: (Platform | OperatingSystem)[]
  /** Whether the search offers it as a command, under its label. */
  searchable?: boolean
  displayLabel: string
  keyString?: string
}

/** What the user chose in place of a default. */
export interface CustomKeybind {
  keybind: string
  keyString: string
  keySet?: string[]
}

/** A combination as it was pressed. */
export interface KeybindRecording extends CustomKeybind {
  keySet: string[]
  /** In every text they copy, cut, paste, select all, undo or redo. */
  isForTexts: boolean
}

export type ShortcutHandler = (event?: Event) => unknown
