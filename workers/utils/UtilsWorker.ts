import { WorkerService, type Handlers, type WindowPort } from '@/shared/bus'
import type { UtilsRequests } from '@/shared/bus/requests/utils'
import { EntityType, ServiceKey } from '@/shared/constants'
import type { Image } from '@/shared/records'
import { EntityStorage } from './entityIndex/EntityStorage'
import { MarkdownConverter } from './MarkdownConverter'

interface Converters {
  storage: EntityStorage
  converter: MarkdownConverter
}

/** Converts pages between their stored form and markdown, and knows where every linked record lies. */
export class UtilsWorker extends WorkerService {
  override serviceKey: ServiceKey = ServiceKey.UTILS
  override invokeTimeout = 60_000

  /** Requests of other workers may arrive before the window has said how to begin. */
  private converters: Promise<Converters>
  private begin!: (converters: Converters) => void

  private readonly handlers: Handlers<UtilsRequests> = {
    'utils initialize': ({ context: { config } }) => {
      const storage = new EntityStorage(config)
      const converter = new MarkdownConverter(storage, error => this.emit(ServiceKey.CRASH_REPORT, 'trackError', error))
      const converters = { storage, converter }
      this.begin(converters)
      this.converters = Promise.resolve(converters)
    },
    'utils index entity': async ({ vaultId, type, entity }) => {
      const { storage } = await this.converters
      storage.set(vaultId, type, entity)
    },
    'utils remove entity': async ({ vaultId, type, entity }) => {
      const { storage } = await this.converters
      storage.set(vaultId, type, entity)
    },
    'utils parse html to md': async ({ vaultId, entity }) => {
      const { converter } = await this.converters
      return converter.parseHTMLtoMD(vaultId, entity)
    },
    'utils parse md to html': async ({ vaultId, entity }) => {
      const { converter } = await this.converters
      return converter.parseMDtoHTML(vaultId, entity)
    },
    'utils import md': async ({ vaultId, entity }) => {
      const { converter, storage } = await this.converters
      const html = converter.parseMDtoHTML(vaultId, entity)
      return { html, images: storage.takeMadeRecords(vaultId, EntityType.IMAGE) as unknown as Image[] }
    },
    'generic emit': ({ event, payload }) => this.handleEvent(event, payload),
  }

  constructor(window?: WindowPort) {
    super(window)
    this.converters = new Promise(resolve => {
      this.begin = resolve
    })
  }

  override processMessage(operation: string, payload: unknown): unknown {
    const handler = this.handlers[operation as keyof UtilsRequests] as ((payload: unknown) => unknown) | undefined
    return handler ? handler(payload) : {}
  }
}
