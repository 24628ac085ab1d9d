import type { AppServices } from '@/services'
import type { RuntimeConfig } from '@/shared/config'
import type { ServiceKey } from '@/shared/constants'
import { DatabaseWorkerEndpoint } from './database/DatabaseWorkerEndpoint'
import { IntegrationsWorkerEndpoint } from './IntegrationsWorkerEndpoint'
import type { WorkerThreads } from './startWorkers'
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

/** Puts the worker threads on the bus and tells them where they run. */
export function connectWorkers(
  threads: WorkerThreads,
  services: Pick<AppServices, 'serviceRegistry'>,
  config: RuntimeConfig,
): WorkerSet {
  const workers: WorkerSet = {
    database: new DatabaseWorkerEndpoint(threads.database, services, 'DatabaseWorkerEndpoint'),
    utils: new WorkerEndpoint(threads.utils, services),
    cloudService: new WorkerEndpoint(threads.cloudService, services),
    integrations: new IntegrationsWorkerEndpoint(threads.integrations, services, 'IntegrationsWorkerEndpoint'),
    searchService: new WorkerEndpoint(threads.searchService, services),
    assistant: new WorkerEndpoint(threads.assistant, services),
    encryption: new WorkerEndpoint(threads.encryption, services),
  }
  for (const [key, endpoint] of Object.entries(workers)) {
    services.serviceRegistry.register(key as ServiceKey, endpoint as WorkerEndpoint)
  }
  workers.utils.emit('utils initialize', { context: { config } })
  void workers.integrations.initialize(config)
  workers.cloudService.emit('cloud intialize', { config })
  workers.assistant.emit('assistant initialize', { config })
  return workers
}
