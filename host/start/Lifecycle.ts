import type { AppWindows } from '../Host'
import type { ShellWindow } from '../shell/DesktopShell'
import { scopedLogger } from '../log/scopedLogger'

const log = scopedLogger('lifecycle')

export type HostEnd = 'quit' | 'restart'
type Work = () => void | Promise<void>

/** How the host ends: first the windows, which may still be saving, then everything behind them. */
export class Lifecycle {
  readonly ended: Promise<HostEnd>
  private readonly work: Work[] = []
  private onEnd!: (end: HostEnd) => void
  private quitting: Promise<boolean> | null = null

  constructor(private readonly appWindows: AppWindows) {
    this.ended = new Promise(resolve => (this.onEnd = resolve))
  }

  /** The last to be added is done first: it may still need what came before it. */
  beforeQuit(work: Work): void {
    this.work.unshift(work)
  }

  /** Resolves when a quit that has begun is over: false when there was none, or when the person keeps the window. */
  async hasQuit(): Promise<boolean> {
    return (await this.quitting) ?? false
  }

  quit(end: HostEnd = 'quit'): void {
    this.quitting ??= this.end(end)
  }

  private async end(end: HostEnd): Promise<boolean> {
    // Only the main window can hold unsaved words, and the person may choose to keep it open.
    if (!(await closes(this.appWindows.main))) {
      this.quitting = null
      return false
    }
    const { quickNote, loginWindow } = this.appWindows
    await Promise.all([quickNote, loginWindow].map(closes))
    for (const work of this.work) {
      try {
        await work()
      } catch (error) {
        log.error('Before quit', error)
      }
    }
    this.onEnd(end)
    return true
  }
}

/** Closes the window. False when it stays. */
async function closes(window: ShellWindow | null): Promise<boolean> {
  if (!window || window.closed) return true
  const outcome = new Promise<boolean>(resolve => {
    window.on('closed', () => resolve(true))
    window.on('staying', () => resolve(false))
  })
  // A window that cannot be told to close has gone already.
  window.close().catch(() => {})
  return outcome
}
