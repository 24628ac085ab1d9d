import type { ServiceMessage, WorkerKey } from '@/shared/bus'
import type { RuntimeConfig } from '@/shared/config'
import type { WorkerHandle } from './WorkerEndpoint'

export type WorkerThreads = Record<WorkerKey, WorkerHandle>

/** A thread for which no first screen waits. What it is told before it starts reaches it then. */
class LaterWorker implements WorkerHandle {
  onmessage: WorkerHandle['onmessage'] = null
  private worker: Worker | null = null
  private readonly kept: [ServiceMessage, Transferable[]][] = []

  constructor(private readonly create: () => Worker) {}

  postMessage(message: ServiceMessage, transfer: Transferable[] = []): void {
    if (this.worker) this.worker.postMessage(message, transfer)
    else this.kept.push([message, transfer])
  }

  start(): void {
    if (this.worker) return
    this.worker = this.create()
    this.worker.onmessage = (event: MessageEvent<ServiceMessage>) => this.onmessage?.(event)
    for (const [message, transfer] of this.kept.splice(0)) this.worker.postMessage(message, transfer)
  }
}

/**
 * The seven worker threads. The database starts before everything else that the window loads: whatever a person sees
 * waits for it. `startOthers` is called when there is something to see. The options are written out each time, since
 * the development server reads them from here.
 */
export function startWorkers(config: RuntimeConfig): { threads: WorkerThreads; startOthers: () => void } {
  const database =
    window.databaseThread ??
    new Worker(new URL('../../workers/database/worker.ts', import.meta.url), { type: 'module', name: 'database' })
  database.postMessage({ operation: 'database initialize', payload: { payload: { config } } } satisfies ServiceMessage)
  const later = {
    utils: new LaterWorker(
      () => new Worker(new URL('../../workers/markdown/worker.ts', import.meta.url), { type: 'module', name: 'utils' }),
    ),
    cloudService: new LaterWorker(
      () => new Worker(new URL('../../workers/cloud/worker.ts', import.meta.url), { type: 'module', name: 'cloud' }),
    ),
    integrations: new LaterWorker(
      () =>
        new Worker(new URL('../../workers/integrations/worker.ts', import.meta.url), {
          type: 'module',
          name: 'integrations',
        }),
    ),
    searchService: new LaterWorker(
      () => new Worker(new URL('../../workers/search/worker.ts', import.meta.url), { type: 'module', name: 'search' }),
    ),
    assistant: new LaterWorker(
      () =>
        new Worker(new URL('../../workers/assistant/worker.ts', import.meta.url), {
          type: 'module',
          name: 'assistant',
        }),
    ),
    encryption: new LaterWorker(
      () =>
        new Worker(new URL('../../workers/encryption/worker.ts', import.meta.url), {
          type: 'module',
          name: 'encryption',
        }),
    ),
  }
  return {
    threads: { database, ...later },
    startOthers: () => Object.values(later).forEach(thread => thread.start()),
  }
}
