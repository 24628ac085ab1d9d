import { WorkerService, type Handlers, type WindowPort } from '@/shared/bus'
import type { ConvertedRecord, ImportedPages, UtilsRequests } from '@/shared/bus/requests/utils'
import type { RuntimeConfig } from '@/shared/config'
import { EntityType, ServiceKey } from '@/shared/constants'
import { runsInBrowser } from '@/shared/platform'
import type { Image } from '@/shared/records'
import { createTurns, giveWay } from '@/shared/timing'
import { EntityStorage } from './entityIndex/EntityStorage'
import type { MarkdownConverter } from './MarkdownConverter'

interface Converters {
  storage: EntityStorage
  /** Loaded when the first page has to be converted. It is large and would slow down the start of the application. */
  converter: () => Promise<MarkdownConverter>
}

/** Milliseconds after which an import lets others have their turn: a page that is being saved must not wait for it. */
const longestTurn = 30

/**
 * The service "utils": converts pages between their stored form and markdown, and keeps the index of paths and names by
 * which their links are found.
 */
export class UtilsWorker extends WorkerService {
  override serviceKey: ServiceKey = ServiceKey.UTILS
  override invokeTimeout = 60_000

  /** Requests of other workers may arrive before "utils initialize", and wait for it. */
  private converters: Promise<Converters>
  private begin!: (converters: Converters) => void
  private readonly importInTurn = createTurns()

  private readonly handlers: Handlers<UtilsRequests> = {
    'utils initialize': ({ context: { config } }) => {
      const converters = this.createConverters(config)
      this.begin(converters)
      this.converters = Promise.resolve(converters)
      // A browser has to fetch it, and must be able to save a page when the connection is lost later.
      if (runsInBrowser(config)) converters.converter().catch(console.error)
    },
    'utils index entity': async ({ vaultId, type, entity }) => {
      const { storage } = await this.converters
      storage.set(vaultId, type, entity)
    },
    'utils remove entity': async ({ vaultId, type, entity }) => {
      const { storage } = await this.converters
      storage.remove(vaultId, type, entity)
    },
    'utils forget paths': async ({ vaultId, filepaths }) => {
      const { storage } = await this.converters
      storage.forgetPaths(vaultId, filepaths)
    },
    'utils parse html to md': async ({ vaultId, entity }) => {
      const { converter } = await this.converters
      return (await converter()).parseHTMLtoMD(vaultId, entity)
    },
    'utils parse md to html': async ({ vaultId, entity }) => {
      const { converter } = await this.converters
      return (await converter()).parseMDtoHTML(vaultId, entity)
    },
    'utils renew links': async ({ vaultId, entity, ...moves }) => {
      const { converter } = await this.converters
      return (await converter()).renewLinks(vaultId, entity, moves)
    },
    'utils import md': ({ vaultId, entity }) => this.importInTurn(() => this.importPages(vaultId, entity)),
    'generic emit': ({ event, payload }) => this.handleEvent(event, payload),
  }

  constructor(window?: WindowPort) {
    super(window)
    this.converters = new Promise(resolve => {
      this.begin = resolve
    })
  }

  private createConverters(config: RuntimeConfig): Converters {
    const storage = new EntityStorage(config)
    let converter: Promise<MarkdownConverter> | undefined
    const load = () =>
      this.loadConverter(storage).catch((cause: unknown) => {
        // The next page that is saved tries again.
        converter = undefined
        throw cause
      })
    return { storage, converter: () => (converter ??= load()) }
  }

  private async loadConverter(storage: EntityStorage): Promise<MarkdownConverter> {
    const { MarkdownConverter } = await import('./MarkdownConverter')
    return new MarkdownConverter(storage, error => this.emit(ServiceKey.CRASH_REPORT, 'trackError', error))
  }

  private async importPages(vaultId: string, pages: readonly ConvertedRecord[]): Promise<ImportedPages> {
    const { converter, storage } = await this.converters
    const markdownConverter = await converter()
    const html: string[] = []
    let turnStart = performance.now()
    for (const page of pages) {
      html.push(...markdownConverter.parseMDtoHTML(vaultId, [page]))
      if (performance.now() - turnStart < longestTurn) continue
      await giveWay()
      turnStart = performance.now()
    }
    return { html, images: storage.takeMadeRecords(vaultId, EntityType.IMAGE) as unknown as Image[] }
  }

  override processMessage(operation: string, payload: unknown): unknown {
    const handler = this.handlers[operation as keyof UtilsRequests] as ((payload: unknown) => unknown) | undefined
    return handler ? handler(payload) : {}
  }
}
