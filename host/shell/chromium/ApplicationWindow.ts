import { randomBytes } from 'node:crypto'
import type { HostEvents } from '../../../bridge/HostEvents'
import type { PageFacts, WindowReports } from '../../../bridge/PageFacts'
import type { SystemNotification } from '../DesktopShell'
import type { BrowserPage } from './BrowserPage'
import { ChromiumWindow } from './ChromiumWindow'
import { closeWhenSaved } from './closeWhenSaved'
import { PageConnection, type PageRequests } from './PageConnection'
import { pageOrigin } from './PageServer'
import type { WindowPlacement } from './WindowPlacement'

export interface ApplicationWindowOptions {
  /** The script that gives the page its functions. */
  bridge: string
  /** Asked before each load of the page. */
  facts(): Omit<PageFacts, 'secret'>
  requests: PageRequests
  onSystemReport(report: 'dark' | 'locked', value: boolean): void
}

/** A window with a page of the application, connected to the host. */
export class ApplicationWindow extends ChromiumWindow {
  /** By this the window's own page proves itself when it connects. */
  readonly secret = randomBytes(32).toString('hex')
  readonly connection: PageConnection

  private script = { source: '', identifier: '' }
  private readonly notifications: SystemNotification[] = []

  constructor(
    page: BrowserPage,
    placement: WindowPlacement,
    private readonly options: ApplicationWindowOptions,
  ) {
    super(page, placement)
    closeWhenSaved(page)
    this.connection = new PageConnection({
      acceptPort: (name, port) => options.requests.acceptPort(name, port),
      answer: (channel, payload) =>
        channel.startsWith('report:')
          ? this.receiveReport(channel.slice('report:'.length) as keyof WindowReports, payload)
          : options.requests.answer(channel, payload),
    })
  }

  async prepare(): Promise<void> {
    const source = bridgeSource(this.options.bridge, { ...this.options.facts(), secret: this.secret })
    if (source === this.script.source) return

    const { identifier } = await this.page.send('Page.addScriptToEvaluateOnNewDocument', { source })
    const previous = this.script.identifier
    this.script = { source, identifier: identifier as string }
    if (previous) await this.page.send('Page.removeScriptToEvaluateOnNewDocument', { identifier: previous })
  }

  send<Event extends keyof HostEvents>(event: Event, ...data: HostEvents[Event]): void {
    if (!this.closed) this.connection.send(event, data)
  }

  notify(notification: SystemNotification): void {
    const { title, body, silent = false } = notification
    this.connection.post({ notification: this.notifications.push(notification) - 1, title, body, silent })
  }

  override onDestroyed(): void {
    this.connection.close()
    super.onDestroyed()
  }

  private async receiveReport(report: keyof WindowReports, value: unknown): Promise<void> {
    switch (report) {
      case 'focus':
        return this.emit(value ? 'focus' : 'blur')
      case 'visible':
        return value ? this.emit('show') : undefined
      case 'bounds':
        return this.readPlacement()
      case 'open':
        return this.emit('outside', String(value))
      case 'notification':
        await this.show()
        return this.notifications[value as number]?.onClick?.()
      case 'dark':
      case 'locked':
        return this.options.onSystemReport(report, value === true)
    }
  }
}

/** Embedded frames and foreign pages run the script too, and get nothing from it. */
function bridgeSource(bridge: string, facts: PageFacts): string {
  const isOurs = `window === window.top && location.origin === ${JSON.stringify(pageOrigin)}`
  return `if (${isOurs}) ((pageFacts) => {${bridge}})(${JSON.stringify(facts)})`
}
