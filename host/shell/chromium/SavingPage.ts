import { setTimeout as wait } from 'node:timers/promises'
import type { BrowserPage } from './BrowserPage'
import type { Parameters } from './BrowserPipe'
import { scopedLogger } from '../../log/scopedLogger'

const log = scopedLogger('browser')

/** After so long the person decides whether the page is left all the same. */
const longestSave = 5000
/** A page that cannot even ask is left. */
const longestQuestion = 3000
const longestCrossing = 500
const pause = 50
const pauseWhileAsking = 1000
/** After so long without a word from the page it is asked again. */
const patience = 2000

interface Person {
  /** Resolves when the page shows the question; `answer` follows. */
  ask(): Promise<unknown>
  /** The window was to close, and now is not. */
  onStay(): void
}

/**
 * A page that still has something to save objects to being left, as on the web. It goes on with its work and is left as
 * soon as it no longer objects. Only when that takes long, as on a full disk, somebody is asked. This holds for every
 * way to close or reload it.
 */
export class SavingPage {
  private isClosing = false
  private lastNavigation = 0
  private objectsSince = 0
  private objections = 0
  private isAsking = false
  private isGivenUp = false
  private keptAt = -Infinity

  constructor(
    private readonly page: BrowserPage,
    private readonly person: Person,
  ) {
    // A reload announces itself before the page is asked; closing the window does not.
    const onNavigation = ({ navigationType }: Parameters) => {
      if (navigationType !== 'sameDocument') this.lastNavigation = Date.now()
    }
    page.on('Page.frameStartedNavigating', onNavigation)
    page.on('Page.frameRequestedNavigation', onNavigation)
    page.on('Page.frameNavigated', () => {
      this.forget()
      this.lastNavigation = 0
    })
    page.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type === 'beforeunload') void this.onObjection()
    })
  }

  /** It is closed, or reloaded, as soon as it has saved. */
  get isLeaving(): boolean {
    return this.objectsSince > 0 && !this.isAsking
  }

  async close(): Promise<void> {
    this.isClosing = true
    await this.page.send('Page.close')
  }

  /** What the person says to the question. */
  answer(leave: boolean): void {
    if (leave) {
      this.isGivenUp = true
      return
    }
    this.forget()
    this.isClosing = false
    this.keptAt = Date.now()
    this.person.onStay()
  }

  /** It has gone, or stays: nobody waits for it any more. */
  forget(): void {
    this.objectsSince = 0
    this.isAsking = false
    this.isGivenUp = false
  }

  private async onObjection(): Promise<void> {
    // The answer can cross the last attempt to leave.
    if (Date.now() - this.keptAt < longestCrossing)
      return void (await this.page.send('Page.handleJavaScriptDialog', { accept: false }))
    this.objectsSince ||= Date.now()
    const objection = ++this.objections
    const accept = this.isGivenUp
    const isReload = !this.isClosing && Date.now() - this.lastNavigation < 1000
    const answered = this.page.send('Page.handleJavaScriptDialog', { accept })
    await answered.catch((error: unknown) => log.error('Answer a page that has to save', error))
    if (accept) return
    if (!this.isAsking && Date.now() - this.objectsSince > longestSave) void this.ask()
    await wait(this.isAsking ? pauseWhileAsking : pause)
    try {
      // A busy browser can miss this while it is still occupied with the attempt before.
      while (this.objectsSince > 0 && this.objections === objection) {
        await this.page.send(isReload ? 'Page.reload' : 'Page.close')
        await wait(patience, undefined, { ref: false })
      }
    } catch (error) {
      log.error('Leave a page that had to save', error)
    }
  }

  private async ask(): Promise<void> {
    this.isAsking = true
    const isAsked = this.person.ask().then(
      () => true,
      () => false,
    )
    const isTooLate = wait(longestQuestion, false, { ref: false })
    if (!(await Promise.race([isAsked, isTooLate])) && this.isAsking) this.isGivenUp = true
  }
}
