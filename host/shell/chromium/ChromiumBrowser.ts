import { createTurns } from '@/shared/timing/createTurns'
import type { WindowOptions } from '../DesktopShell'
import { BrowserPage } from './BrowserPage'
import type { BrowserPipe } from './BrowserPipe'
import type { ChromiumWindow } from './ChromiumWindow'
import { launchBrowser, type LaunchOptions, logFile, openAnotherWindow, windowArguments } from './launchBrowser'
import { pageOrigin } from './PageServer'
import { searchAddress } from './setBrowserPreferences'
import { WindowPlacement } from './WindowPlacement'

interface TargetInfo {
  targetId: string
  /** "other" for a page without a window. */
  type: string
  url: string
  openerId?: string
}

/** What our pages may do unasked, as any program on the desktop may. The browser refuses them everything else. */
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
  /** The id of the browser's process. */
  pid: number | undefined
  private pipe: BrowserPipe | null = null
  private ended: Promise<void> = Promise.resolve()
  /**
   * Windows open one after the other. The server of the pages waits for this too, so that no page begins before its
   * window is prepared.
   */
  readonly openInTurn = createTurns()
  private onNewPage: ((page: BrowserPage) => void) | null = null

  /**
   * `onNewWindow` is called when the browser has taken the keys of a new page for a new window of its own, and `onSearch`
   * when somebody has looked up words by its menu.
   */
  constructor(
    private readonly options: LaunchOptions,
    private readonly onNewWindow: () => void,
    private readonly onSearch: (words: string) => void,
  ) {}

  /** Whether a service in which the person signs in may have opened windows. */
  get mayOpenWindows(): boolean {
    return [...this.windows.values()].some(window => window.mayOpenWindows)
  }

  /** Opens the window that will be wanted first ahead of time: a browser takes longer to start than everything else. */
  expectWindow(address: string, wanted: WindowOptions): void {
    this.expected = this.openPage(address, wanted)
    // A failure is reported by `openWindow`, which waits for the same promise.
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
      const refuse = (cause?: unknown) => {
        throw new Error('The window was closed before it was ready', { cause })
      }
      await Promise.all([page.send('Page.enable'), window.prepare()]).catch(refuse)
      // The browser heeds the size among its arguments only for its first window.
      if (this.windows.size > 1) await placement.resize(wanted.bounds)
      // Only now: beside the arguments for the size the browser ignores one for this. And without a size the window
      // would not know to what it returns.
      if (wanted.maximized) await window.maximize()
      // Nobody has heard of that yet, and nobody would.
      if (window.closed) refuse()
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
      : this.start(windowArguments(address, wanted))
    const ended = this.ended.then(() => {
      throw new Error(`The browser ended before its window was there; ${logFile(this.options)} tells why`)
    })
    // When the window could not be asked for, the browser has ended, and `ended` reports that.
    asked.catch(() => {})
    return Promise.race([newPage, ended])
  }

  private async start(firstWindow: string[]): Promise<void> {
    const { pid, pipe, ended } = launchBrowser(this.options, firstWindow)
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

  /**
   * The browser opens windows unasked: one for the web, when Ctrl+N comes before our page can take it, or its settings,
   * when the disk is full. They would get the next words, so they are closed.
   */
  private onPage({ type, openerId, url }: TargetInfo, page: BrowserPage): void {
    if (type !== 'page') return
    const opener = openerId && this.windows.get(openerId)
    const isOfBrowser = /^(?!https?:|about:|data:|devtools:)[\w-]+:/.test(url)
    if (!opener && !isOfBrowser && this.onNewPage) {
      this.onNewPage(page)
      this.onNewPage = null
      return
    }
    const mayStay = opener ? opener.mayOpenWindows : this.mayOpenWindows && !isOfBrowser
    if (mayStay || url.startsWith('devtools:')) return
    // It may have been closed already.
    page.send('Page.close').catch(() => {})
    if (/^[\w-]+:\/\/new-?tab/.test(url)) this.onNewWindow()
    if (url.startsWith(searchAddress)) this.onSearch(new URL(url).searchParams.get('words') ?? '')
  }
}
