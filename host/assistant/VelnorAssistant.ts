import { once } from 'node:events'
import type { ChildProcess } from 'node:child_process'
import { createServer, type AddressInfo } from 'node:net'
import type { QuickaddOptions, QuickaddReply } from '@/shared/quickAdd'
import { scopedLogger } from '../log/scopedLogger'
import type { VelnorAssistantGRPC } from './VelnorAssistantGRPC'

const log = scopedLogger('assistant')

const RETRIES_COUNT = 5
const RETRIES_RESET = 20_000

/** Keeps the process that reads dates in typed text alive, and asks it. */
export class VelnorAssistant {
  private assistantProcess: ChildProcess | null = null
  private grpcClient: VelnorAssistantGRPC | null = null
  private shouldQuit = false
  private started = false
  private active = false
  private retries = 0
  private resetTimer?: NodeJS.Timeout

  constructor(private readonly spawn: (portArgument: string) => ChildProcess) {}

  async start(): Promise<void> {
    if (this.started) return
    this.started = true
    try {
      await this.run()
    } catch (error) {
      log.error('start Quickadd', error)
    }
  }

  private async run(): Promise<void> {
    const [port, { VelnorAssistantGRPC }] = await Promise.all([getPort(), import('./VelnorAssistantGRPC')])
    if (this.shouldQuit) return

    const child = this.spawn(`--port=${port}`)
    const client = new VelnorAssistantGRPC(`127.0.0.1:${port}`)
    this.assistantProcess = child
    this.grpcClient = client
    for (const signal of ['error', 'exit', 'close', 'disconnect']) {
      child.on(signal, (reason: unknown) => this.handleEnd(child, signal, reason))
    }
    const isReady = await client.becomesReady()
    if (this.assistantProcess === child) this.active = isReady
  }

  /** The end of one process comes as several events, such as "exit" and "close". Only the first counts. */
  private handleEnd(child: ChildProcess, signal: string, reason: unknown): void {
    if (this.assistantProcess !== child) return
    this.stop()
    log.error(`${signal} Quickadd`, reason)
    if (this.retries < RETRIES_COUNT) this.restart()
  }

  private restart(): void {
    this.retries++
    this.started = false
    clearTimeout(this.resetTimer)
    this.resetTimer = setTimeout(() => (this.retries = 0), RETRIES_RESET).unref()
    void this.start()
  }

  private stop(): void {
    const child = this.assistantProcess
    this.assistantProcess = null
    this.active = false
    this.grpcClient?.close()
    this.grpcClient = null
    // Without an id the program could not be started, and there is nothing to end.
    if (child?.pid) child.kill()
  }

  quit(): void {
    this.shouldQuit = true
    this.stop()
  }

  isActive(): boolean {
    return this.active
  }

  async quickadd(text: string, timestamp: string, options: QuickaddOptions): Promise<QuickaddReply> {
    if (!this.grpcClient) throw new Error('The assistant does not run')
    return this.grpcClient.quickadd(text, timestamp, options)
  }
}

async function getPort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  await once(server.close(), 'close')
  return port
}
