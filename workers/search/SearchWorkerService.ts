/*
 * Receives the messages about search and hands each to one engine, which keeps the state between
 * them. The operation's name picks a handler, and its result, awaited if it is a promise, becomes
 * the reply.
 */
import { debounce, once } from 'lodash-es'
import { WorkerService, type Handlers } from '@/shared/bus'
import type { SearchRequests } from '@/shared/bus/requests/search'
import { ServiceKey } from '@/shared/constants'
import { rehearse } from './rehearse'
import { SearchEngine } from './SearchEngine'

/** Milliseconds. When no further part of a vault has come for so long, it counts as loaded. */
const QUIET = 1000

export class SearchWorkerService extends WorkerService {
  override serviceKey: ServiceKey = ServiceKey.SEARCH
  override invokeTimeout = 10_000

  private readonly engine = new SearchEngine(error => this.emit(ServiceKey.CRASH_REPORT, 'trackError', error))
  /**
   * Each call starts the wait again, so the rehearsal begins 1000 ms after the last one. `once`
   * stands inside, so a vault opened later does not repeat it.
   */
  private readonly rehearseSoon = debounce(
    once(() => void rehearse(this.engine)),
    QUIET,
  )

  private readonly handlers: Handlers<SearchRequests> = {
    'search index': ({ index, entity }) => this.engine.index(index, entity),
    'search initial index': ({ index, entity }) => {
      this.rehearseSoon()
      // Not awaited, so the reply does not wait for the indexing. Heads are awaited.
      void this.engine.indexInitial(index, entity)
    },
    'search index heads': ({ index, entity }) => this.engine.indexInitial(index, entity, true),
    'search remove': ({ index, entity }) => this.engine.remove(index, entity),
    'search remove vault': ({ vaultId }) => this.engine.removeVault(vaultId),
    'search query': ({ query, options }) => this.engine.search(query, options),
    'search index interaction': ({ vaultId, entity }) => this.engine.indexInteraction({ ...entity, vaultId }),
    'search get interactions': ({ vaultId }) => this.engine.getInteractions(vaultId),
  }

  override async processMessage(operation: string, payload: unknown): Promise<unknown> {
    // Inherited names such as "toString" are no operations either.
    if (!Object.hasOwn(this.handlers, operation)) return {}
    return (await this.handlers[operation as keyof SearchRequests](payload as never)) ?? {}
  }
}
