import type { RuntimeConfig } from '@/shared/config'

/** What the host tells a page of its own before that page's scripts run. */
export interface PageFacts {
  /** The settings store as it is now. */
  settings: Record<string, unknown>
  architecture: string | null
  config: HostConfig
  /** Of the application's menu, those that the page has to report. */
  menuKeys: string[]
}

/** The facts for the page that was loading when its window was prepared. Every later one asks for its own. */
export interface FirstFacts extends PageFacts {
  madeAt: number
}

/** The part of the runtime configuration that only the host knows. */
export type HostConfig = Pick<RuntimeConfig, 'os' | 'sep' | 'env'> & Partial<RuntimeConfig>

/**
 * `saving` comes every few seconds, as a sign of life. With `asking`, the person has to say whether something may be
 * lost. After `ready` the page can go; with `staying` it is to stay open.
 */
export type LeavingState = 'saving' | 'asking' | 'ready' | 'staying'

/** What a page tells the shell that draws its window. */
export interface WindowReports {
  focus: boolean
  visible: boolean
  /** Its size or place has changed. */
  bounds: null
  dark: boolean
  locked: boolean
  /** How far the page is that objected to being closed or reloaded. */
  leave: LeavingState
  /** Keys of the application's menu were pressed. */
  menu: string
  /** The notification of this number was clicked. */
  notification: number
  /** An address that the page wanted to open in a new window, or in its own place. */
  open: string
}

/** Where the host serves the facts, and the header in which a page proves that it is the host's own. */
export const factsPath = '/page-facts'
export const secretHeader = 'x-velnor-secret'
