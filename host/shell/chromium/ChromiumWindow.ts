import type { HostEvents } from '../../../bridge/HostEvents'
import type { ShellWindow, WindowEvents } from '../DesktopShell'
import { Emitter } from '../Emitter'
import type { BrowserPage } from './BrowserPage'
import type { WindowPlacement, WindowState } from './WindowPlacement'

/** A window of the browser, whatever page it shows. */
export abstract class ChromiumWindow extends Emitter<WindowEvents> implements ShellWindow {
  address = ''
  closed = false
  mayOpenWindows = false
  readonly loaded: Promise<void>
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

  /** Resolves when the page has loaded and is drawn, between which a busy machine can take seconds, or has gone. */
  async drawn(): Promise<void> {
    await this.loaded
    const frames = this.page.evaluate('new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done)))')
    await Promise.race([frames, new Promise<void>(resolve => this.on('closed', resolve))])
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

  async minimize(): Promise<void> {
    await this.placement.setState('minimized')
    // Not read: for a moment a maximized window is a normal one, and would come back as that.
    this.state = 'minimized'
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
