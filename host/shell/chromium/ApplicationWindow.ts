import { randomBytes } from 'node:crypto'
import { setTimeout as wait } from 'node:timers/promises'
import { atMost } from '@/shared/timing/atMost'
import type { HostEvents, Reminded } from '../../../bridge/HostEvents'
import type { FirstFacts, LeavingState, PageFacts, WindowReports } from '../../../bridge/PageFacts'
import { scopedLogger } from '../../log/scopedLogger'
import type { RequestModifier, SystemNotification } from '../DesktopShell'
import type { BrowserPage } from './BrowserPage'
import { ChromiumWindow } from './ChromiumWindow'
import { interceptRequests } from './interceptRequests'
import { PageConnection, type PageRequests } from './PageConnection'
import { pageOrigin } from './PageServer'
import { SavingPage } from './SavingPage'
import type { WindowPlacement } from './WindowPlacement'

const log = scopedLogger('browser')

const LONGEST_ANSWER = 2000
const CLOSING_TIME = 700
const LONGEST_LEAVING = 20_000

export interface ApplicationWindowOptions {
  /** The script that gives the page its functions. */
  bridge: string
  facts: () => PageFacts
  requests: PageRequests
  modifyRequest: RequestModifier
  onMenuKeys(keys: string): void
  onNotification(about: Reminded): void
  onSystemReport(report: 'dark' | 'locked', value: boolean): void
}

/** A window with a page of the application, connected to the host. */
export class ApplicationWindow extends ChromiumWindow {
  /** By this secret the host knows the window's own page when it connects. */
  readonly secret = randomBytes(32).toString('hex')
  readonly connection: PageConnection

  private lastCrash = 0
  private readonly saving: SavingPage
  /** By their numbers. One that has been taken back leaves a gap. */
  private readonly notifications: (SystemNotification | undefined)[] = []

  constructor(
    page: BrowserPage,
    placement: WindowPlacement,
    private readonly options: ApplicationWindowOptions,
  ) {
    super(page, placement)
    this.saving = new SavingPage(
      page,
      () => this.emit('staying'),
      // It may be closed sooner than it is hidden.
      isOff => void (isOff ? this.hide() : this.show()).catch(() => {}),
    )
    page.on('Inspector.targetCrashed', () => {
      this.replacePage().catch((error: unknown) => log.error('Replace a page that has crashed', error))
    })
    this.connection = new PageConnection({
      has: channel => channel.startsWith('report:') || options.requests.has(channel),
      answer: (channel, payload) =>
        channel.startsWith('report:')
          ? this.receiveReport(channel.slice('report:'.length) as keyof WindowReports, payload)
          : options.requests.answer(channel, payload),
    })
  }

  async prepare(): Promise<void> {
    await Promise.all([
      // Also at once, since the first page may have begun to load already.
      this.page.send('Page.addScriptToEvaluateOnNewDocument', { source: this.bridgeSource(), runImmediately: true }),
      interceptRequests(this.page, this.options.modifyRequest),
    ])
  }

  send<Event extends keyof HostEvents>(event: Event, ...data: HostEvents[Event]): void {
    if (!this.closed) this.connection.send(event, data)
  }

  async deliver<Event extends keyof HostEvents>(event: Event, ...data: HostEvents[Event]): Promise<void> {
    if (this.closed || !(await this.connection.keep(event, data))) throw new Error(`The window has not taken ${event}`)
  }

  notify(notification: SystemNotification): void {
    const { title, body, silent = false, stays: requireInteraction = false } = notification
    this.connection.post({
      notification: this.notifications.push(notification) - 1,
      title,
      body,
      silent,
      requireInteraction,
    })
  }

  withdrawNotifications(isOver: (about: Reminded) => boolean): void {
    for (const [notification, shown] of this.notifications.entries()) {
      if (!shown?.about || !isOver(shown.about)) continue
      this.connection.post({ notification })
      this.notifications[notification] = undefined
    }
  }

  override async close(): Promise<void> {
    // The page tells of a move of its window only after a moment, so the last place is read here.
    await this.readPlacement()
    await this.saving.close()
  }

  /** While it still saves off the screen, it comes back as soon as its page has heard of that. */
  override async show(): Promise<void> {
    if (this.saving.isOffScreen) this.send('stay-open')
    else await super.show()
  }

  override async isStaying(): Promise<boolean> {
    // After a click on the window's close button, the browser first asks the page and only then tells us. So the page
    // gets time to answer.
    await atMost(
      LONGEST_ANSWER,
      this.page.evaluate('0').catch(() => {}),
    )
    await wait(CLOSING_TIME)
    for (const end = Date.now() + LONGEST_LEAVING; this.saving.isLeaving && !this.closed && Date.now() < end;)
      await wait(50)
    return !this.closed
  }

  private hearNotification(index: number): void {
    const about = this.notifications[index]?.about
    if (about) this.options.onNotification(about)
  }

  /**
   * Loads the page anew after its process was killed, or ran out of memory. The new page finds again what was typed in
   * the old one.
   */
  private async replacePage(): Promise<void> {
    // A page that crashes again at once must not keep the machine busy.
    const isRepeated = Date.now() - this.lastCrash < 10_000
    this.lastCrash = Date.now()
    if (isRepeated) await wait(5000)
    if (!this.closed) await this.page.send('Page.reload')
  }

  override onDestroyed(): void {
    this.connection.close()
    this.saving.forget()
    super.onDestroyed()
  }

  private async receiveReport(report: keyof WindowReports, value: unknown): Promise<void> {
    switch (report) {
      case 'focus':
        return this.emit(value ? 'focus' : 'blur')
      case 'visible':
        return this.emit(value ? 'show' : 'hide')
      case 'bounds':
        // On its way off the screen, a maximized window is a normal one for a moment.
        return this.saving.isOffScreen ? undefined : this.readPlacement()
      case 'open':
        return this.emit('outside', String(value))
      case 'notification':
        await this.show()
        return this.hearNotification(value as number)
      case 'leave':
        return this.saving.hear(value as LeavingState)
      case 'menu':
        return this.options.onMenuKeys(String(value))
      case 'dark':
      case 'locked':
        return this.options.onSystemReport(report, value === true)
    }
  }

  /** The browser runs this script in embedded frames and foreign pages as well. Those get nothing from it. */
  private bridgeSource(): string {
    const isOurs = `window === window.top && location.origin === ${JSON.stringify(pageOrigin)} && !window.devicedriver`
    const firstFacts: FirstFacts = { ...this.options.facts(), madeAt: Date.now() }
    const values = `${JSON.stringify(this.secret)}, ${JSON.stringify(firstFacts)}`
    return `if (${isOurs}) ((windowSecret, firstFacts) => {${this.options.bridge}})(${values})`
  }
}
