import { setTimeout as wait } from 'node:timers/promises'
import type { BrowserPage } from './BrowserPage'
import type { Parameters } from './BrowserPipe'
import { scopedLogger } from '../../log/scopedLogger'

const log = scopedLogger('browser')

/** So long a page may go on saving before it is left all the same. */
const longestSave = 10_000
/** After so long without a word from the page it is asked again. */
const patience = 2000

/**
 * A page that still has something to save objects to being left, as on the web. Nobody is asked then: the page goes on
 * with its work and is left as soon as it no longer objects. This holds for every way to close or reload it.
 */
export class SavingPage {
  private isClosing = false
  private lastNavigation = 0
  private objectsSince = 0
  private objections = 0

  constructor(private readonly page: BrowserPage) {
    // A reload announces itself before the page is asked; closing the window does not.
    const onNavigation = ({ navigationType }: Parameters) => {
      if (navigationType !== 'sameDocument') this.lastNavigation = Date.now()
    }
    page.on('Page.frameStartedNavigating', onNavigation)
    page.on('Page.frameRequestedNavigation', onNavigation)
    page.on('Page.frameNavigated', () => {
      this.objectsSince = 0
      this.lastNavigation = 0
    })
    page.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type === 'beforeunload') void this.onObjection()
    })
  }

  /** It is closed, or reloaded, as soon as it has saved. */
  get isLeaving(): boolean {
    return this.objectsSince > 0
  }

  async close(): Promise<void> {
    this.isClosing = true
    await this.page.send('Page.close')
  }

  /** It has gone: nobody waits for it any more. */
  forget(): void {
    this.objectsSince = 0
  }

  private async onObjection(): Promise<void> {
    this.objectsSince ||= Date.now()
    const objection = ++this.objections
    const accept = Date.now() - this.objectsSince > longestSave
    const isReload = !this.isClosing && Date.now() - this.lastNavigation < 1000
    const answered = this.page.send('Page.handleJavaScriptDialog', { accept })
    await answered.catch((error: unknown) => log.error('Answer a page that has to save', error))
    if (accept) return
    await wait(50)
    try {
      // A busy browser can miss this while it is still occupied with the attempt before.
      while (this.isLeaving && this.objections === objection) {
        await this.page.send(isReload ? 'Page.reload' : 'Page.close')
        await wait(patience, undefined, { ref: false })
      }
    } catch (error) {
      log.error('Leave a page that had to save', error)
    }
  }
}
