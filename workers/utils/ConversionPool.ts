import type { ServiceMessage } from '@/shared/bus'
import type { ConvertedRecord, ImportedPages } from '@/shared/bus/requests/utils'
import type { RuntimeConfig } from '@/shared/config'
import type { EntityType } from '@/shared/constants'
import type { EntityStorage } from './entityIndex/EntityStorage'

/** Another worker of this kind that works for this one alone. */
export interface Helper {
  postMessage(message: ServiceMessage): void
  onmessage: ((event: MessageEvent<ServiceMessage>) => void) | null
  onerror: ((event: ErrorEvent) => void) | null
  terminate(): void
}

interface PooledHelper {
  worker: Helper
  waiting: Map<string, { resolve: (pages: ImportedPages) => void; reject: (reason: Error) => void }>
}

const idleTime = 10_000

/**
 * Converts large imports on several cores, so that they take less time and the user's own pages, which are saved in the
 * meantime, do not wait behind them. The helpers know what this worker knows and go when there is nothing left to do.
 */
export class ConversionPool {
  private helpers: PooledHelper[] = []
  private idleTimer: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly config: RuntimeConfig,
    private readonly storage: EntityStorage,
    private readonly startHelper: () => Helper,
    private readonly size: number,
    /** What a helper has to say to others, such as an error to report. */
    private readonly forward: (message: ServiceMessage) => void,
  ) {}

  convert(vaultId: string, entity: ConvertedRecord[]): Promise<ImportedPages> {
    clearTimeout(this.idleTimer)
    if (!this.helpers.length) this.helpers = Array.from({ length: this.size }, () => this.createHelper())
    const helper = this.helpers.reduce((freest, one) => (one.waiting.size < freest.waiting.size ? one : freest))

    return new Promise<ImportedPages>((resolve, reject) => {
      const messageId = crypto.randomUUID()
      helper.waiting.set(messageId, { resolve, reject })
      helper.worker.postMessage({ operation: 'utils import md', payload: { vaultId, entity }, messageId })
    }).finally(() => this.rest())
  }

  /** Tells the helpers of records that are new or have changed. */
  index(vaultId: string, type: EntityType | undefined, ids: readonly string[]): void {
    if (!this.helpers.length || !type) return
    const entity = this.storage.listByIds(vaultId, type, ids)
    for (const { worker } of this.helpers) {
      worker.postMessage({ operation: 'utils index entity', payload: { vaultId, type, entity } })
    }
  }

  private createHelper(): PooledHelper {
    const helper: PooledHelper = { worker: this.startHelper(), waiting: new Map() }
    helper.worker.onmessage = ({ data }) => this.receive(helper, data)
    helper.worker.onerror = ({ message }) => this.drop(helper, message)

    const { config } = this
    helper.worker.postMessage({ operation: 'utils initialize', payload: { context: { config } } })
    for (const payload of this.storage.listAll()) {
      helper.worker.postMessage({ operation: 'utils index entity', payload })
    }
    return helper
  }

  private receive(helper: PooledHelper, message: ServiceMessage): void {
    const { messageId, payload } = message
    if (message.service !== 'utils') this.forward(message)
    else if (messageId) {
      helper.waiting.get(messageId)?.resolve(payload as ImportedPages)
      helper.waiting.delete(messageId)
    }
  }

  private drop(helper: PooledHelper, reason: string): void {
    this.helpers = this.helpers.filter(other => other !== helper)
    helper.worker.terminate()
    for (const { reject } of helper.waiting.values()) reject(new Error(`A converter stopped: ${reason}`))
  }

  private rest(): void {
    if (this.helpers.some(({ waiting }) => waiting.size)) return
    clearTimeout(this.idleTimer)
    this.idleTimer = setTimeout(() => {
      for (const { worker } of this.helpers) worker.terminate()
      this.helpers = []
    }, idleTime)
  }
}
