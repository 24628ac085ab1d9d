import type { BrowserPipe, Parameters } from './BrowserPipe'

/** One page of the browser, through a session of its own. */
export class BrowserPage {
  constructor(
    private readonly pipe: BrowserPipe,
    readonly targetId: string,
    private readonly sessionId: string,
  ) {}

  send(method: string, parameters?: Parameters): Promise<Parameters> {
    return this.pipe.send(method, parameters, this.sessionId)
  }

  on(event: string, listener: (parameters: Parameters) => void): void {
    this.pipe.on(event, listener, this.sessionId)
  }

  async openDevTools(): Promise<void> {
    await this.pipe.send('Target.openDevTools', { targetId: this.targetId })
  }

  forget(): void {
    this.pipe.forget(this.sessionId)
  }

  async evaluate(expression: string): Promise<unknown> {
    const { result } = await this.send('Runtime.evaluate', { expression, returnByValue: true, awaitPromise: true })
    return (result as { value?: unknown }).value
  }
}
