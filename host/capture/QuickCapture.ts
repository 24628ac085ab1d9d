import { setTimeout as wait } from 'node:timers/promises'
import { KeyedQueue } from '@/shared/timing/KeyedQueue'
import { capturePath, captureSize } from '../../bridge/QuickCaptureBridge'
import type { Host } from '../Host'
import { scopedLogger } from '../log/scopedLogger'
import { isSwitchedOn } from '../settings/isSwitchedOn'
import type { Panel } from '../shell/DesktopShell'
import { createMainWindow } from '../windows/createMainWindow'
import { reactsAtOnce } from './reactsAtOnce'

const log = scopedLogger('quick-capture')

export const ALLOWED = 'quickCaptureOptions.allowQuickCapture'
/** Milliseconds. */
const LOOK_AGAIN = 1000

/** The small window that takes a thought from anywhere on the desktop. */
export class QuickCapture {
  private panel: Panel | null = null
  private isShowing = false
  private keys: string[] = []
  private readonly changes = new KeyedQueue()
  private onPrepared!: () => void
  /** Resolves when the keys for this window may be bound: it is ready and hidden, or is made only when it is wanted. */
  readonly prepared = new Promise<void>(resolve => (this.onPrepared = resolve))

  constructor(private readonly host: Host) {}

  /** Opens the window hidden, so that it is there at once when it is wanted. If people would see that, it waits. */
  async createQuickNoteWindow(): Promise<void> {
    const { shell, store, appWindows } = this.host
    // The browser shows a window some 50 ms after it has made it, and we have to hide it in between. A busy machine is
    // too slow for that.
    const isPossible = async () => shell.opensPanelsUnseen && isSwitchedOn(store, ALLOWED) && (await reactsAtOnce())
    const isInUse = () => appWindows.main?.isInUse().catch(() => false)
    let isUnseen = await isPossible()
    // Even so the new window can have the focus for a moment. Whoever types just then would lose those letters.
    while (isUnseen && (await isInUse())) {
      this.onPrepared()
      while (await isInUse()) await wait(LOOK_AGAIN)
      isUnseen = await isPossible()
    }
    if (isUnseen && appWindows.main) await this.inTurn('Create the window', () => this.open())
    this.onPrepared()
  }

  /** While it is switched off, its keys belong to the other programs. */
  bindKeys(keys = this.keys): Promise<void> {
    const { appWindows, shell, store } = this.host
    this.keys = keys
    return this.changes.run('keys', async () => {
      // Bound earlier, they would bring no window yet, and the letters after them would go to the program in front.
      await this.prepared
      const wanted = isSwitchedOn(store, ALLOWED) ? this.keys : []
      const result = await shell.bindShortcut(wanted, () => void this.showQuickCapture('Shortcut'))
      if (result === 'taken') appWindows.main?.send('shortcut-taken')
    })
  }

  /** Hides it when it is showing. While another program has the focus, the keys give it back. */
  showQuickCapture(source: string): Promise<void> {
    return this.inTurn('Show the window', async () => {
      // A click on the tray has taken the focus away itself.
      const isLeft = this.isShowing && source === 'Shortcut' && !(await this.panel?.window.isFocused())
      return this.isShowing && !isLeft ? this.hide(source) : this.show(source)
    })
  }

  close(source: string): Promise<void> {
    return this.inTurn('Hide the window', () => this.hide(source))
  }

  /** Shows the window again when its text could not be stored, so that nobody believes that it was. */
  comeBack(): Promise<void> {
    return this.inTurn('Show the window again', async () => this.isShowing || this.show('Failure'))
  }

  resize(height: number): Promise<void> {
    return this.inTurn('Resize the window', async () => this.panel?.setHeight(height))
  }

  private async show(source: string): Promise<void> {
    const { appWindows, store } = this.host
    // Only the main window can store a capture.
    if (!appWindows.main) await createMainWindow(this.host)
    if (!appWindows.main || new URL(appWindows.main.address).pathname.startsWith('/auth')) return

    const panel = await this.open()
    panel.window.send('system:theme', store.get('theme') !== 'LIGHT')
    await panel.show()
    this.isShowing = true
    panel.window.send('window-show', source)
    appWindows.main?.send('window-show', source)
  }

  private async hide(source: string): Promise<void> {
    if (!this.panel || !this.isShowing) return
    this.isShowing = false
    this.panel.window.send('window-hide')
    await this.panel.hide()
    this.host.appWindows.main?.send('track-event', 'Quick Capture', { action: 'Close', source })
  }

  private async open(): Promise<Panel> {
    if (this.panel) return this.panel
    const { appWindows, shell } = this.host
    const panel = await shell.createPanel({ page: capturePath, bounds: captureSize })
    this.panel = panel
    appWindows.quickNote = panel.window
    panel.window.on('closed', () => {
      this.panel = appWindows.quickNote = null
      this.isShowing = false
      void this.createQuickNoteWindow()
    })
    // Letters that are typed into a page that is still loading would be lost.
    await panel.window.loaded
    return panel
  }

  /** The person can press the keys again before the window has followed the first time. */
  private inTurn(operation: string, change: () => Promise<unknown>): Promise<void> {
    return this.changes.run('window', change).then(
      () => {},
      (error: unknown) => log.error(operation, error),
    )
  }
}
