import type { Reminded } from '../../../bridge/HostEvents'
import type { ShortcutResult, SystemNotification, Tray } from '../DesktopShell'

/** What a browser cannot do for its windows. Where a system has no way for one of these, it is absent. */
export interface NativeDesktop {
  opensPanelsUnseen?: boolean
  /**
   * Keeps the browser's own windows from the screen, such as the one that warns of a full disk. `mayOpen` tells whether
   * there may be windows for the web.
   */
  closeForeignWindows?: (browser: number, mayOpen: () => boolean) => Promise<void>
  /** Covers the browser's first window with this colour, 0xRRGGBB, until its page shows or the answer is called. */
  coverWindow?: (browser: number, color: number) => Promise<() => void>
  /** Has to be called before the window is opened. `browser` is the id of its process. */
  expectPanel?: (browser: number) => Promise<NativePanel>
  /** Replaces the former combination. Without keys nothing is bound. */
  bindShortcut?: (keys: string[], onPress: () => void) => Promise<ShortcutResult>
  /** Replaces the former icon. */
  setTray?: (tray: Tray | null) => void
  /** Fails where the desktop shows no notifications. */
  notify?: (notification: SystemNotification) => Promise<void>
  withdrawNotifications?: (isOver: (about: Reminded) => boolean) => void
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
