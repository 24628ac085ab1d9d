import type { Reminded } from '../../../bridge/HostEvents'
import type { ShortcutResult, SystemNotification, Tray } from '../DesktopShell'

/** What a browser cannot do for its windows. Where a system has no way for one of these, it is absent. */
export interface NativeDesktop {
  opensPanelsUnseen?: boolean
  /** Those that the browser opens for purposes of its own. */
  closeBubbles?: (browser: number) => Promise<void>
  /** Gives the browser's first window this colour, 0xRRGGBB, until its page shows or the answer is called. */
  coverWindow?: (browser: number, color: number) => Promise<() => void>
  /** Called before the window is opened. `browser` is the id of its process. */
  expectPanel?: (browser: number) => Promise<NativePanel>
  /** In place of the former one; no keys bind nothing. */
  bindShortcut?: (keys: string[], onPress: () => void) => Promise<ShortcutResult>
  /** In place of the former one. */
  setTray?: (tray: Tray | null) => void
  /** Fails where nobody shows notifications. */
  notify?: (notification: SystemNotification) => Promise<void>
  /** Tells of clicks, also on what an earlier process has left on the screen. */
  onNotification?: (listener: (about: Reminded) => void) => void
  close(): void
}

/** A window above all others, which leaves no trace while it is hidden. */
export interface NativePanel {
  /** Resolves when the window is there, and hidden. */
  take(): Promise<void>
  show(): Promise<void>
  /** The focus returns to where it was. */
  hide(): Promise<void>
}
