import { WorkerService, type WindowPort } from '@/shared/bus'
import { ServiceKey } from '@/shared/constants'
import type { TestWindow } from '../../workers/database/testing/TestWindow'

/** A real worker beside the database, in the test's own thread. */
export class TestWorker extends WorkerService {
  override invokeTimeout = 60_000
  private database: TestWindow | null = null

  constructor(
    Service: new (window: WindowPort) => WorkerService,
    private readonly channel = new MessageChannel(),
  ) {
    super(channel.port1)
    new Service(channel.port2)
  }

  join(window: TestWindow): void {
    this.database = window
  }

  ask(operation: string, payload: unknown): Promise<unknown> {
    // A worker does not answer what has failed, and whoever asked it has a time-out of their own.
    return this.invoke(ServiceKey.WORKER, operation, payload).catch(() => new Promise(() => {}))
  }

  override processMessage(operation: string, payload: unknown): unknown {
    return operation.startsWith('database') ? this.database?.ask(operation, payload) : null
  }

  close(): void {
    this.channel.port1.close()
  }
}
