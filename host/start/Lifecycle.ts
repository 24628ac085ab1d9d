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
  isQuitting = false

  constructor(private readonly appWindows: AppWindows) {
    this.ended = new Promise(resolve => (this.onEnd = resolve))
  }

  /** The last to be added is done first: it may still need what came before it. */
  beforeQuit(work: Work): void {
    this.work.unshift(work)
  }

  quit(end: HostEnd = 'quit'): void {
    if (this.isQuitting) return
    this.isQuitting = true
    void this.end(end)
  }

  private async end(end: HostEnd): Promise<void> {
    const { quickNote, loginWindow, main } = this.appWindows
    await Promise.all([quickNote, loginWindow, main].map(closed))
    for (const work of this.work) {
      try {
        await work()
      } catch (error) {
        log.error('Before quit', error)
      }
    }
    this.onEnd(end)
  }
}

async function closed(window: ShellWindow | null): Promise<void> {
  if (!window || window.closed) return
  const isClosed = new Promise<void>(resolve => window.on('closed', resolve))
  // A window that cannot be told to close has gone already.
  window.close().catch(() => {})
  await isClosed
}
