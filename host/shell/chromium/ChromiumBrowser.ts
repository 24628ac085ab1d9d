import { createTurns } from '@/shared/timing/createTurns'
import type { WindowOptions } from '../DesktopShell'
import { BrowserPage } from './BrowserPage'
import type { BrowserPipe } from './BrowserPipe'
import type { ChromiumWindow } from './ChromiumWindow'
import { launchBrowser, type LaunchOptions, logFile, openAnotherWindow, windowArguments } from './launchBrowser'
import { pageOrigin } from './PageServer'
import { WindowPlacement } from './WindowPlacement'

interface TargetInfo {
  targetId: string
  url: string
  openerId?: string
}

/** What an application on the desktop may do unasked. Everything else the browser refuses to it. */
const pagePermissions = [
  'clipboardReadWrite',
  'clipboardSanitizedWrite',
  'durableStorage',
  'idleDetection',
  'notifications',
]

/** The browser process and its windows. It starts with the first window. */
export class ChromiumBrowser {
  private readonly windows = new Map<string, ChromiumWindow>()
  private expected: Promise<BrowserPage> | null = null
  /** Of the browser's process. */
  pid: number | undefined
  private pipe: BrowserPipe | null = null
  private ended: Promise<void> = Promise.resolve()
  /** Windows open one after the other. A page that loads in one has to wait until the window is prepared. */
  readonly openInTurn = createTurns()
  private onNewPage: (page: BrowserPage) => void = () => {}

  constructor(private readonly options: LaunchOptions) {}

  /** Begins with the window that will be wanted first: a browser takes longer to start than everything else. */
  expectWindow(address: string, wanted: WindowOptions): void {
    this.expected = this.openPage(address, wanted)
    // Whoever then opens the window hears of a failure.
    this.expected.catch(() => {})
  }

  openWindow<Window extends ChromiumWindow>(
    address: string,
    wanted: WindowOptions,
    create: (page: BrowserPage, placement: WindowPlacement) => Window,
  ): Promise<Window> {
    const { expected } = this
    this.expected = null
    return this.openInTurn(async () => {
      const page = await (expected ?? this.openPage(address, wanted))
      const placement = new WindowPlacement(page, wanted.minimum)
      const window = create(page, placement)
      window.address = address
      this.windows.set(page.targetId, window)
      await Promise.all([page.send('Page.enable'), window.prepare()]).catch((cause: unknown) => {
        throw new Error('The window was closed before it was ready', { cause })
      })
      // Only for its first window the browser heeds the size with which it was called.
      if (this.windows.size > 1) await placement.resize(wanted.bounds)
      // Only now: an argument for it would count for nothing beside those for the size, to which the window returns.
      if (wanted.maximized) await window.maximize()
      return window
    })
  }

  async quit(): Promise<void> {
    this.pipe?.close()
    await this.ended
  }

  private openPage(address: string, wanted: WindowOptions): Promise<BrowserPage> {
    const newPage = new Promise<BrowserPage>(resolve => (this.onNewPage = resolve))
    const asked = this.pipe
      ? openAnotherWindow(this.pipe, this.options, address, wanted, this.ended)
      : this.start(address, wanted)
    const ended = this.ended.then(() => {
      throw new Error(`The browser ended before its window was there; ${logFile(this.options)} tells why`)
    })
    // A failure shows as the end of the browser.
    asked.catch(() => {})
    return Promise.race([newPage, ended])
  }

  private async start(address: string, wanted: WindowOptions): Promise<void> {
    const { pid, pipe, ended } = launchBrowser(this.options, windowArguments(address, wanted))
    this.pid = pid
    this.pipe = pipe
    this.ended = ended.finally(() => {
      this.pipe = null
      for (const window of this.windows.values()) window.onDestroyed()
      this.windows.clear()
    })
    pipe.on('Target.attachedToTarget', ({ targetInfo, sessionId }) => {
      this.onPage(
        targetInfo as TargetInfo,
        new BrowserPage(pipe, (targetInfo as TargetInfo).targetId, sessionId as string),
      )
    })
    pipe.on('Target.targetInfoChanged', ({ targetInfo }) => {
      const { targetId, url } = targetInfo as TargetInfo
      const window = this.windows.get(targetId)
      if (window) window.address = url
    })
    pipe.on('Target.targetDestroyed', ({ targetId }) => {
      this.windows.get(targetId as string)?.onDestroyed()
      this.windows.delete(targetId as string)
    })
    await Promise.all([
      pipe.send('Target.setDiscoverTargets', { discover: true }),
      pipe.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: false,
        flatten: true,
        filter: [{ type: 'page' }],
      }),
      pipe.send('Browser.grantPermissions', { origin: pageOrigin, permissions: pagePermissions }),
    ])
  }

  private onPage({ openerId }: TargetInfo, page: BrowserPage): void {
    const opener = openerId && this.windows.get(openerId)
    if (!opener) this.onNewPage(page)
    else if (!opener.mayOpenWindows) void page.send('Page.close')
  }
}
