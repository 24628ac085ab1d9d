import { WorkerService, type Handlers, type WindowPort } from '@/shared/bus'
import { noRoom, type DatabaseOperations } from '@/shared/bus/requests/database'
import type { RuntimeConfig } from '@/shared/config'
import { DatabaseOperation, GenericOperation, ServiceKey } from '@/shared/constants'
import type { DatabaseComms } from './context'
import { DatabaseController } from './DatabaseController'
import { isStorageFull, isStorageLost } from './layer/errors'
import { createOperations } from './operations'

const saves: string[] = [DatabaseOperation.SAVE, DatabaseOperation.SAVE_BULK]

/** Milliseconds. */
const SAVE_PAUSE = 1000
const SPARE_TIME = 5000
/** Milliseconds in which whoever was refused has tried again. */
const RETURN_TIME = 10_000

/** The owner of the local databases: answers the window and the other workers. */
export class DatabaseWorker extends WorkerService {
  override serviceKey: ServiceKey = ServiceKey.DATABASE
  override invokeTimeout = 60_000

  deviceService: DatabaseController | null = null
  /** Saves that are tried again and again until there is room for them, with the time of the last attempt. */
  private readonly refusedSaves = new Map<string, number>()
  private start: (operations: Handlers<DatabaseOperations>) => void = () => {}
  /** Other workers may ask before the window has handed over the configuration. */
  private readonly operations = new Promise<Handlers<DatabaseOperations>>(resolve => (this.start = resolve))

  constructor(window?: WindowPort) {
    super(window)
  }

  override async handleMessage(
    operation: string,
    payload: unknown,
    messageId?: string,
    sourceKey?: ServiceKey,
  ): Promise<void> {
    if (operation === GenericOperation.RESPONSE) return super.handleMessage(operation, payload, messageId, sourceKey)
    const reply = await this.answerOrReport(operation, payload)
    this.emit(sourceKey ?? this.serviceKey, GenericOperation.RESPONSE, reply ?? {}, messageId)
  }

  async handleDatabaseQuery(operation: string, asked: object): Promise<unknown> {
    const operations = await this.operations
    if (!Object.hasOwn(operations, operation)) return undefined
    const answer = operations[operation as keyof DatabaseOperations] as (asked: object) => unknown
    return answer(asked)
  }

  private async answerOrReport(operation: string, payload: unknown): Promise<unknown> {
    try {
      return await (saves.includes(operation)
        ? this.saveWhenPossible(operation, payload)
        : this.answer(operation, payload))
    } catch (error) {
      if (isStorageFull(error)) this.noteRefusal(error)
      this.emit(ServiceKey.CRASH_REPORT, 'trackError', error)
      throw error
    }
  }

  /**
   * The caller of a failed request learns of it only when its time is up, and then sends it anew. Until shortly before,
   * a save that finds no room on the disk is tried again, so that it is stored as soon as there is some. A page is saved
   * anew by its window, with what has been typed since, so that one hears at once.
   */
  private async saveWhenPossible(operation: string, payload: unknown): Promise<unknown> {
    const end = Date.now() + this.invokeTimeout - SPARE_TIME
    const { table, entity } = toArguments(payload) as { table?: string; entity?: { id: string } | { id: string }[] }
    const save = [table, ...[entity ?? []].flat().map(({ id }) => id)].join()
    for (;;) {
      try {
        const saved = await this.answer(operation, payload)
        this.refusedSaves.delete(save)
        // A small change can find room while a larger one does not.
        const isTriedAgain = (time: number) => time + RETURN_TIME > Date.now()
        if (![...this.refusedSaves.values()].some(isTriedAgain)) this.deviceService?.storage.noteRefusal(null)
        return saved
      } catch (error) {
        if (isStorageLost(error)) this.noteRefusal(error)
        else if (!this.deviceService?.storage.isReopening) throw error
        this.refusedSaves.set(save, Date.now())
        if (operation === DatabaseOperation.SAVE && table === 'documents' && isStorageFull(error)) return noRoom
        if (Date.now() > end) throw error
        await new Promise(resolve => setTimeout(resolve, SAVE_PAUSE))
      }
    }
  }

  private noteRefusal(error: unknown): void {
    this.deviceService?.storage.noteRefusal(isStorageFull(error) ? 'full' : 'refused')
  }

  private answer(operation: string, payload: unknown): unknown {
    if (operation === DatabaseOperation.EMIT) {
      const { event, payload: data } = payload as { event: string; payload?: unknown }
      return this.handleEvent(event, data)
    }
    const asked = toArguments(payload)
    if (operation === DatabaseOperation.INITIALIZE) this.initialize((asked as { config: RuntimeConfig }).config)
    return this.handleDatabaseQuery(operation, asked)
  }

  private initialize(config: RuntimeConfig): void {
    if (this.deviceService) return
    this.deviceService = new DatabaseController(this.getCommsFunctions() as unknown as DatabaseComms, config)
    // Every vault begins with it. Who asks for one hears of a failure.
    this.deviceService.configDatabase.open().catch(() => {})
    this.start(createOperations(this.deviceService))
  }
}

/** Most callers put the arguments under `payload`, beside the table; some put them all in one place. */
function toArguments(request: unknown): object {
  const { payload, callerContext: _caller, ...fields } = (request ?? {}) as { payload?: object; callerContext?: string }
  return { ...fields, ...payload }
}
