import type { RuntimeConfig } from '@/shared/config'
import type { PendingConnection } from './outside/PendingConnection'
import type { RequestTable } from './requests/RequestTable'
import type { Release } from './updates/Installation'
import type { KeptWindowState } from './windows/KeptWindowState'
import type { DesktopShell, ShellWindow } from './shell/DesktopShell'

/** Handed to the host and not asked of the process, so that tests can try here what happens on other systems. */
export interface PlatformFlags {
  isMac: boolean
  isWindows: boolean
  isLinux: boolean
}

/** One slot for each window, empty while it does not exist. */
export interface AppWindows {
  main: ShellWindow | null
  /** Settles when the main window, which is just opening, is there. */
  opening: Promise<void> | null
  quickNote: ShellWindow | null
  loginWindow: ShellWindow | null
}

/** The settings of this device. A dotted key reaches into nested values. */
export interface SettingsStore {
  get(key: string): unknown
  set(key: string, value: unknown): void
  delete(key: string): void
}

/** What every module of the host gets: it registers its request handlers and keeps what it needs of the rest. */
export interface Host {
  readonly platform: PlatformFlags
  /** The folder in which this user's settings and databases lie. */
  readonly profile: string
  readonly env: RuntimeConfig['env']
  readonly shell: DesktopShell
  readonly store: SettingsStore
  readonly appWindows: AppWindows
  readonly windowState: KeptWindowState
  readonly requests: RequestTable
  /** The origins of this deployment's services. */
  readonly services: string[]
  readonly connection: PendingConnection
  /** Absent where it runs from a checkout. */
  readonly release?: Release
  /** Whether a hidden window can be brought back from a tray. */
  hasTray: boolean
  /** Work that has to be done before the process ends. */
  beforeQuit(work: () => void | Promise<void>): void
  quit(then?: 'restart'): void
}
