import type { WatchEvent } from '@/shared/vaultFolder'

export interface CapturedPage {
  title: string
  content: string
}

export interface ReminderTarget {
  /** Of what repeats: that of its series. */
  id: string
  /** The same as `id` where nothing repeats. */
  occurrenceId: string
  vaultId: string
  /** When it begins, in milliseconds. */
  start: number
}

export interface Reminded extends ReminderTarget {
  kind: 'task' | 'event'
}

export interface ReleaseInfo {
  version: string
  [field: string]: unknown
}

/** The person is to type a path. */
export interface PathQuestion {
  /** A new folder may be there already; a new file may not. */
  kind: 'folder' | 'new folder' | 'file' | 'new file'
  suggestion: string
  buttonLabel?: string
}

export interface UpdateCheck {
  updateInfo?: ReleaseInfo
  /** The update is being downloaded. */
  downloadPromise?: true
  /** Why this installation never updates itself. "read-only": there is a newer version, which cannot be stored. */
  withoutUpdates?: 'checkout' | 'no feed' | 'read-only'
}

/** What the host tells a page, and the arguments that a subscriber gets. */
export interface HostEvents {
  /** A link of the scheme "velnor" was opened, or an integration was connected. */
  'received-link': [action: string, data?: string]
  'window-show': [source: string]
  /** These two only for the Quick Capture window. */
  'window-hide': []
  'vault-change': [vaultId: string]
  /** Another program has the keys of Quick Capture. */
  'shortcut-taken': []
  /** The person has removed the tray icon from its own menu. */
  'tray-hidden': []
  'quick-capture': [text: string]
  'quick-capture-page': [page: CapturedPage]
  'track-event': [eventType: string, properties?: Record<string, unknown>]
  login: [authData: unknown]
  focus: []
  blur: []
  maximize: []
  unmaximize: []
  'new-document': []
  search: [words: string]
  'open-preferences': [settingsTab?: string]
  'open-task': [target: ReminderTarget]
  'open-event': [target: ReminderTarget]
  /** The window is shown on a later day than before. */
  'new-day': []
  /** Somebody wants to see the window, which is closing and has left the screen. */
  'stay-open': []
  /** Answered with `answerPath`. */
  'system:askPath': [question: PathQuestion]
  'system:suspend': []
  'system:resume': []
  'system:theme': [dark: boolean]
  'apple-calendar-sync': []
  'host-log': [text: string]
  'auto-updater-error': [error: unknown]
  'checking-for-update': []
  'update-available': [release: ReleaseInfo]
  'update-not-available': [release: ReleaseInfo]
  'download-start': []
  'download-progress': [progress: unknown]
  'download-end': []
  'update-downloaded': [release: ReleaseInfo]
  'fetch-model-progress': [progress: { loaded: number; total: number; remainingTime: number }]
  'fetch-model-error': [error: unknown]
  'fetch-model-end': []
  /** Only for `Messaging` of the device drivers. */
  'file-watcher-batch': [events: WatchEvent[]]
}

export type HostEvent = keyof HostEvents

/** Nobody would tell them a second time: the host keeps each of these until a subscriber has had it. */
export const keptEvents: ReadonlySet<HostEvent> = new Set<HostEvent>([
  'received-link',
  'quick-capture',
  'quick-capture-page',
  'shortcut-taken',
  'new-document',
  'open-preferences',
  'open-task',
  'open-event',
  'file-watcher-batch',
])
