import type { RuntimeConfig } from '@/shared/config'

/** What the host tells a page before the page's own scripts run. */
export interface PageFacts {
  /** By this the host knows its own window; no other page or program learns it. */
  secret: string
  /** The settings store as it is now. */
  settings: Record<string, unknown>
  architecture: string | null
  config: HostConfig
}

/** The part of the runtime configuration that only the host knows. */
export type HostConfig = Pick<RuntimeConfig, 'os' | 'sep' | 'env'> & Partial<RuntimeConfig>

/** What a page tells the shell that draws its window. */
export interface WindowReports {
  focus: boolean
  visible: boolean
  /** Its size or place has changed. */
  bounds: null
  dark: boolean
  locked: boolean
  /** The notification of this number was clicked. */
  notification: number
  /** An address that the page wanted to open in a new window, or in its own place. */
  open: string
}
