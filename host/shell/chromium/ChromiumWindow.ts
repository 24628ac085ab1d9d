import { setTimeout as wait } from 'node:timers/promises'
import type { HostEvents } from '../../../bridge/HostEvents'
import type { ShellWindow, WindowEvents } from '../DesktopShell'
import { Emitter } from '../Emitter'
import type { BrowserPage } from './BrowserPage'
import type { WindowPlacement, WindowState } from './WindowPlacement'

/** A key that no keyboard has and nothing listens to. */
const trialKey = { type: 'rawKeyDown', key: 'F24', code: 'F24', windowsVirtualKeyCode: 135 }

const hearTrialKey = `new Promise(resolve => addEventListener('keydown', function hear(event) {
  if (event.key !== 'F24') return
  event.stopImmediatePropagation()
  removeEventListener('keydown', hear, true)
  resolve(true)
}, true))`

/** Milliseconds. */
const [LONGEST_PAUSE, FIRST_PAUSE] = [500, 5000]

const awaitPause = `new Promise(resolve => {
  let pause = setTimeout(resolve, ${FIRST_PAUSE})
  addEventListener('keydown', () => {
    clearTimeout(pause)
    pause = setTimeout(resolve, ${LONGEST_PAUSE})
  }, true)
})`

/** A window of the browser, whatever page it shows. */
export abstract class ChromiumWindow extends Emitter<WindowEvents> implements ShellWindow {
  address = ''
  closed = false
  mayOpenWindows = false
  readonly loaded: Promise<void>
  /** Resolves when its page shows, or the window was closed before that. */
  readonly painted: Promise<void>
  private state: WindowState = 'normal'
  /** Whether the window was maximized. This stays true while it is minimized, so that it comes back as it was. */
  private fillsScreen = false

  constructor(
    protected readonly page: BrowserPage,
    private readonly placement: WindowPlacement,
  ) {
    super()
    this.loaded = new Promise(resolve => {
      this.on('ready', resolve)
      this.on('closed', resolve)
    })
    this.painted = new Promise(resolve => {
      page.on('Page.lifecycleEvent', ({ name }) => void (name === 'firstPaint' && resolve()))
      this.on('closed', resolve)
    })
    let isReady = false
    page.on('Page.loadEventFired', () => {
      if (!isReady) this.emit('ready')
      isReady = true
    })
  }

  abstract send<Event extends keyof HostEvents>(event: Event, ...data: HostEvents[Event]): void

  abstract deliver<Event extends keyof HostEvents>(event: Event, ...data: HostEvents[Event]): Promise<void>

  /** Registers what every page in this window finds when it loads, such as the functions of the host. */
  abstract prepare(): Promise<void>

  /** The window has gone, whoever closed it. */
  onDestroyed(): void {
    this.closed = true
    this.page.forget()
    this.emit('closed')
  }

  /**
   * Resolves when the page hears keys. The browser drops them until it has painted the page, and on a busy machine it
   * tells of that too early. So a key is tried until the page has heard it.
   */
  async hearsKeys(): Promise<void> {
    const heard = this.page.evaluate(hearTrialKey)
    // Where the window closes, the key fails first.
    heard.catch(() => {})
    do await this.page.send('Input.dispatchKeyEvent', trialKey)
    while (!this.closed && !(await Promise.race([heard, wait(50)])))
  }

  /** Resolves when the page has heard the keys that come now, and no more follow. */
  async hearsAll(): Promise<void> {
    await this.page.evaluate(awaitPause)
  }

  async show(): Promise<void> {
    if (this.state === 'minimized') await this.setState(this.fillsScreen ? 'maximized' : 'normal')
    await this.focus()
  }

  /** The browser cannot hide a window altogether. */
  hide(): Promise<void> {
    return this.minimize()
  }

  async focus(): Promise<void> {
    await this.page.send('Page.bringToFront')
  }

  minimize(): Promise<void> {
    return this.setState('minimized')
  }

  maximize(): Promise<void> {
    return this.setState('maximized')
  }

  unmaximize(): Promise<void> {
    return this.setState('normal')
  }

  setFullScreen(on: boolean): Promise<void> {
    return this.setState(on ? 'fullscreen' : 'normal')
  }

  async setHeight(height: number): Promise<void> {
    const { state, bounds } = await this.placement.read()
    if (state === 'normal' && bounds.height !== height) await this.placement.resize({ ...bounds, height })
  }

  async close(): Promise<void> {
    await this.page.send('Page.close')
  }

  isStaying(): Promise<boolean> {
    return Promise.resolve(!this.closed)
  }

  openDevTools(): Promise<void> {
    return this.page.openDevTools()
  }

  async isFocused(): Promise<boolean> {
    return (await this.page.evaluate('document.hasFocus()')) === true
  }

  async isInUse(): Promise<boolean> {
    return (await this.page.evaluate('navigator.userActivation.isActive')) === true
  }

  async isMaximized(): Promise<boolean> {
    return (await this.placement.read()).state === 'maximized'
  }

  async isFullScreen(): Promise<boolean> {
    return (await this.placement.read()).state === 'fullscreen'
  }

  protected async readPlacement(): Promise<void> {
    const { state, bounds } = await this.placement.read()
    this.state = state
    if (state === 'minimized') return
    const didFill = this.fillsScreen
    this.fillsScreen = state === 'maximized'
    if (this.fillsScreen !== didFill) this.emit(didFill ? 'unmaximize' : 'maximize')
    if (state !== 'normal') return
    this.emit('bounds', bounds)
    await this.placement.keepMinimum(bounds)
  }

  private async setState(state: WindowState): Promise<void> {
    await this.placement.setState(state)
    await this.readPlacement()
  }
}
