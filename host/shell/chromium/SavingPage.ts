import type { LeavingState } from '../../../bridge/PageFacts'
import type { BrowserPage } from './BrowserPage'
import type { Parameters } from './BrowserPipe'
import { scopedLogger } from '../../log/scopedLogger'

const log = scopedLogger('browser')

/** Milliseconds. When the page has said nothing for so long, it is asked again to leave. */
const longestSilence = 10_000

/**
 * A page that still has something to save objects to being left, as on the web, and says when it is ready. Then it is
 * closed or reloaded, whichever was wanted.
 */
export class SavingPage {
  /** What is to be done with the page as soon as it is ready. */
  private wish: 'Page.close' | 'Page.reload' | null = null
  private state: LeavingState = 'staying'
  private wasOffScreen = false
  private lastNavigation = 0
  private silence?: NodeJS.Timeout

  constructor(
    private readonly page: BrowserPage,
    private readonly onStay: () => void,
    private readonly onScreen: (isOff: boolean) => void,
  ) {
    // The browser announces a reload before it asks the page, but no closing. That tells the two apart.
    const onNavigation = ({ navigationType }: Parameters) => {
      if (navigationType !== 'sameDocument') this.lastNavigation = Date.now()
    }
    page.on('Page.frameStartedNavigating', onNavigation)
    page.on('Page.frameRequestedNavigation', onNavigation)
    page.on('Page.frameNavigated', () => {
      if (this.wish === 'Page.reload') this.forget()
      this.lastNavigation = 0
    })
    page.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type === 'beforeunload') this.onObjection()
    })
  }

  /** Whether the page will be closed or reloaded as soon as it has saved. While it asks the person, nobody knows. */
  get isLeaving(): boolean {
    return this.wish !== null && this.state !== 'asking'
  }

  /** A page that is closed leaves the screen before it has saved. It comes back when it asks something or is to stay. */
  get isOffScreen(): boolean {
    return this.wish === 'Page.close' && (this.state === 'saving' || this.state === 'ready')
  }

  async close(): Promise<void> {
    this.wish = 'Page.close'
    await this.attempt()
  }

  /** Called when the page tells how far it is, after it has objected to being left. */
  hear(state: LeavingState): void {
    this.state = state
    if (!this.wish) return
    this.followScreen()
    if (state === 'staying') {
      this.forget()
      this.onStay()
    } else if (state === 'ready') {
      this.attempt().catch((error: unknown) => log.error('Leave a page that had to save', error))
    } else this.awaitWord()
  }

  /** The page has gone, or stays after all. Nobody waits for it any more. */
  forget(): void {
    this.wish = null
    this.state = 'staying'
    clearTimeout(this.silence)
  }

  private onObjection(): void {
    const isReload = this.wish !== 'Page.close' && Date.now() - this.lastNavigation < 1000
    this.wish = isReload ? 'Page.reload' : 'Page.close'
    this.followScreen()
    this.page
      .send('Page.handleJavaScriptDialog', { accept: false })
      .catch((error: unknown) => log.error('Answer a page that has to save', error))
    this.awaitWord()
  }

  private followScreen(): void {
    if (this.isOffScreen === this.wasOffScreen) return
    this.wasOffScreen = this.isOffScreen
    this.onScreen(this.isOffScreen)
  }

  private async attempt(): Promise<void> {
    this.awaitWord()
    if (this.wish) await this.page.send(this.wish)
  }

  private awaitWord(): void {
    clearTimeout(this.silence)
    this.silence = setTimeout(() => {
      if (this.wish) this.attempt().catch((error: unknown) => log.error('Leave a silent page', error))
    }, longestSilence)
    this.silence.unref()
  }
}
