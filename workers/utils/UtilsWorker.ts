/*
 * Answers requests to index records and to turn HTML into markdown and back, through a table of
 * handlers keyed by operation. Handlers that need the storage or the converter wait for one
 * promise, which 'utils initialize' settles, so requests that come earlier are held until then.
 * Indexed records go into the storage that the converter also works with, and their ids go on to
 * the pool of helpers when there is one. Large imports are tried in that pool first and are done
 * in this worker if it is absent or fails.
 */
import { WorkerService, type Handlers, type WindowPort } from '@/shared/bus'
import type { ConvertedRecord, ImportedPages, UtilsRequests } from '@/shared/bus/requests/utils'
import type { RuntimeConfig } from '@/shared/config'
import { EntityType, ServiceKey } from '@/shared/constants'
import type { Image } from '@/shared/records'
import { ConversionPool, type Helper } from './ConversionPool'
import { EntityStorage } from './entityIndex/EntityStorage'
import type { MarkdownConverter } from './MarkdownConverter'

interface Converters {
  storage: EntityStorage
  /** Loaded when there is first something to convert: it is large, and the start of the application has other cares. */
  converter: () => Promise<MarkdownConverter>
  pool: ConversionPool | null
}

/** Fewer are converted before a helper has begun. */
const smallestImport = 20

/** Converts pages between their stored form and markdown, and knows where every linked record lies. */
export class UtilsWorker extends WorkerService {
  override serviceKey: ServiceKey = ServiceKey.UTILS
  override invokeTimeout = 60_000

  /** Requests of other workers may arrive before the window has said how to begin. */
  private converters: Promise<Converters>
  /**
   * Assigned inside the promise's executor, which runs at once in the constructor; hence the "!".
   */
  private begin!: (converters: Converters) => void

  private readonly handlers: Handlers<UtilsRequests> = {
    'utils initialize': ({ context: { config } }) => {
      const storage = new EntityStorage(config)
      let converter: Promise<MarkdownConverter> | undefined
      const converters: Converters = {
        storage,
        // The promise is kept, not its result, so that two conversions asked for at the same time
        // share one load.
        converter: () => (converter ??= this.loadConverter(storage)),
        pool: this.createPool(config, storage),
      }
      // Releases the requests that already wait. A promise settles only once, so the field is
      // replaced as well: after another initialize, later requests get the new converters.
      this.begin(converters)
      this.converters = Promise.resolve(converters)
    },
    'utils index entity': request => this.index(request),
    'utils remove entity': request => this.index(request),
    'utils parse html to md': async ({ vaultId, entity }) => {
      const { converter } = await this.converters
      return (await converter()).parseHTMLtoMD(vaultId, entity)
    },
    'utils parse md to html': async ({ vaultId, entity }) => {
      const { converter } = await this.converters
      return (await converter()).parseMDtoHTML(vaultId, entity)
    },
    'utils import md': async ({ vaultId, entity }) => {
      const { pool } = await this.converters
      const isLarge = entity.length >= smallestImport
      // With 20 records the pool is asked, with 19 it is not. A missing pool gives undefined and a
      // failed one null; both lead to the import in this worker.
      const shared = isLarge ? await pool?.convert(vaultId, entity).catch(() => null) : null
      return shared ? this.withNewImages(vaultId, shared) : this.importHere(vaultId, entity)
    },
    'generic emit': ({ event, payload }) => this.handleEvent(event, payload),
  }

  /** `helpers` start further workers for large imports. */
  constructor(
    window?: WindowPort,
    private readonly helpers?: { start: () => Helper; count: number },
  ) {
    super(window)
    this.converters = new Promise(resolve => {
      this.begin = resolve
    })
  }

  private async loadConverter(storage: EntityStorage): Promise<MarkdownConverter> {
    const { MarkdownConverter } = await import('./MarkdownConverter')
    return new MarkdownConverter(storage, error => this.emit(ServiceKey.CRASH_REPORT, 'trackError', error))
  }

  private async importHere(vaultId: string, entity: ConvertedRecord[]): Promise<ImportedPages> {
    const { converter, storage } = await this.converters
    const html = (await converter()).parseMDtoHTML(vaultId, entity)
    // Taken after the conversion, so that the image records made during it are included.
    return { html, images: storage.takeMadeRecords(vaultId, EntityType.IMAGE) as unknown as Image[] }
  }

  private createPool(config: RuntimeConfig, storage: EntityStorage): ConversionPool | null {
    // No helpers, or a count of 0, means no pool, and imports of whatever size stay here.
    if (!this.helpers?.count) return null
    const { start, count } = this.helpers
    return new ConversionPool(config, storage, start, count, ({ service, operation, payload }) =>
      this.emit(service ?? ServiceKey.UTILS, operation, payload),
    )
  }

  private async index(request: IndexRequest): Promise<void> {
    // Requests held by the same promise go on in the order in which they came.
    keep(await this.converters, request)
  }

  /** Two helpers may have made a record of the same image; it is the same record then. */
  private async withNewImages(vaultId: string, { html, images }: ImportedPages): Promise<ImportedPages> {
    const converters = await this.converters
    // Must come before `keep`: once the images are stored, each would be found and none returned
    // as new.
    const newImages = images.filter(({ id }) => !converters.storage.getById(vaultId, EntityType.IMAGE, id))
    // The storage gets shallow copies, so that it does not share these objects with the answer.
    keep(converters, { vaultId, type: EntityType.IMAGE, entity: newImages.map(image => ({ ...image })) })
    return { html, images: newImages }
  }

  override processMessage(operation: string, payload: unknown): unknown {
    const handler = this.handlers[operation as keyof UtilsRequests] as ((payload: unknown) => unknown) | undefined
    // An operation without a handler is answered with an empty object, not an error.
    return handler ? handler(payload) : {}
  }
}

type IndexRequest = UtilsRequests['utils index entity']['payload']

/**
 * Accepts one record or a list. The pool was built with this same storage and is told ids only, so
 * the records are set before it hears of them.
 */
function keep({ storage, pool }: Converters, { vaultId, type, entity }: IndexRequest): void {
  const records = Array.isArray(entity) ? entity : [entity]
  storage.set(vaultId, type, records)
  const ids = records.map(({ id }) => id)
  pool?.index(vaultId, type, ids)
}
