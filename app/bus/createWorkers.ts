import type { AppServices } from '@/services'
import type { RuntimeConfig } from '@/shared/config'
import type { ServiceKey } from '@/shared/constants'
import { DatabaseWorkerEndpoint } from './database/DatabaseWorkerEndpoint'
import { IntegrationsWorkerEndpoint } from './IntegrationsWorkerEndpoint'
import { WorkerEndpoint } from './WorkerEndpoint'

declare module '@/services' {
  interface AppServices {
    workers: WorkerSet
  }
}

export interface WorkerSet {
  database: DatabaseWorkerEndpoint
  cloudService: WorkerEndpoint
  integrations: IntegrationsWorkerEndpoint
  searchService: WorkerEndpoint
  assistant: WorkerEndpoint
  encryption: WorkerEndpoint
  utils: WorkerEndpoint
}

/** Starts the seven workers. The database comes first: everything that a person sees waits for it. */
export function createWorkers(services: Pick<AppServices, 'serviceRegistry'>, config: RuntimeConfig): WorkerSet {
  // The options are written out each time because the development server reads them from the source.
  const workers: WorkerSet = {
    database: new DatabaseWorkerEndpoint(
      new Worker(new URL('../../workers/database/worker.ts', import.meta.url), { type: 'module', name: 'database' }),
      services,
      'DatabaseWorkerEndpoint',
    ),
    utils: new WorkerEndpoint(
      new Worker(new URL('../../workers/utils/worker.ts', import.meta.url), { type: 'module', name: 'utils' }),
      services,
    ),
    cloudService: new WorkerEndpoint(
      new Worker(new URL('../../workers/cloud/worker.ts', import.meta.url), { type: 'module', name: 'cloud' }),
      services,
    ),
    integrations: new IntegrationsWorkerEndpoint(
      new Worker(new URL('../../workers/integrations/worker.ts', import.meta.url), {
        type: 'module',
        name: 'integrations',
      }),
      services,
      'IntegrationsWorkerEndpoint',
    ),
    searchService: new WorkerEndpoint(
      new Worker(new URL('../../workers/search/worker.ts', import.meta.url), { type: 'module', name: 'search' }),
      services,
    ),
    assistant: new WorkerEndpoint(
      new Worker(new URL('../../workers/assistant/worker.ts', import.meta.url), { type: 'module', name: 'assistant' }),
      services,
    ),
    encryption: new WorkerEndpoint(
      new Worker(new URL('../../workers/encryption/worker.ts', import.meta.url), {
        type: 'module',
        name: 'encryption',
      }),
      services,
    ),
  }

  for (const [key, endpoint] of Object.entries(workers)) {
    services.serviceRegistry.register(key as ServiceKey, endpoint as WorkerEndpoint)
  }
  void workers.database.invoke('database initialize', { payload: { config } })
  workers.utils.emit('utils initialize', { context: { config } })
  return workers
}
