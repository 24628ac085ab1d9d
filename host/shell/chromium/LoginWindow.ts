import type { BrowserPage } from './BrowserPage'
import { ChromiumWindow } from './ChromiumWindow'
import type { PageRequests } from './PageConnection'
import type { WindowPlacement } from './WindowPlacement'
import { scopedLogger } from '../../log/scopedLogger'

const log = scopedLogger('external-login')

export interface LoginWindowOptions {
  bridge: string
  /** Only pages of these origins may ask anything of the host. On the way there the person may pass other services. */
  trustedOrigins: string[]
  requests: Pick<PageRequests, 'answer'>
}

const allowedRequests = new Set(['login:login', 'login:addIntegration', 'login:close'])

/** A window with the sign-in page of an outside service. Each request is judged by the page that makes it. */
export class LoginWindow extends ChromiumWindow {
  /** Some services open a window of their own in which the person chooses an account. */
  override mayOpenWindows = true
  private readonly origins = new Map<number, string>()

  constructor(
    page: BrowserPage,
    placement: WindowPlacement,
    private readonly options: LoginWindowOptions,
  ) {
    super(page, placement)
    page.on('Runtime.executionContextCreated', ({ context }) => {
      const { id, origin, auxData } = context as ExecutionContext
      if (auxData.isDefault && auxData.frameId === page.targetId) this.origins.set(id, origin)
    })
    page.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
      this.origins.delete(executionContextId as number)
    })
    page.on('Runtime.bindingCalled', ({ executionContextId, payload }) => {
      void this.receive(this.origins.get(executionContextId as number), String(payload))
    })
  }

  async prepare(): Promise<void> {
    await this.page.send('Runtime.enable')
    await this.page.send('Runtime.addBinding', { name: 'askHost' })
    const source = `if (window === window.top) (() => {${this.options.bridge}})()`
    // Also at once: a service that knows the person already may have come to its last page by now.
    await this.page.send('Page.addScriptToEvaluateOnNewDocument', { source, runImmediately: true })
  }

  /** The host tells outside pages nothing. */
  send(): void {}

  deliver(): Promise<void> {
    return Promise.reject(new Error('The host tells outside pages nothing'))
  }

  private async receive(origin: string | undefined, request: string): Promise<void> {
    if (!origin || !this.options.trustedOrigins.includes(origin)) return
    try {
      const { channel, payload } = JSON.parse(request) as { channel: string; payload?: unknown }
      if (allowedRequests.has(channel)) await this.options.requests.answer(channel, payload)
    } catch (error) {
      log.error('Request of the login window', error)
    }
  }
}

interface ExecutionContext {
  id: number
  origin: string
  auxData: { isDefault: boolean; frameId: string }
}
