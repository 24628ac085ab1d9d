import { WorkerService } from '@/shared/bus'
import type { CalendarRangeChange } from '@/shared/bus/requests/integrations'
import type { RuntimeConfig } from '@/shared/config'
import { IntegrationsOperation, ServiceKey } from '@/shared/constants'
import { getCalendarRange } from '@/shared/dates/ranges'
import { createRunners } from './createRunners'
import type { IntegrationContext } from './IntegrationContext'
import { IntegrationProcessor } from './IntegrationProcessor'
import type { RunnerOperations } from './Runner'

const TICK = 60_000

/** Runs the integrations on their schedules and on demand, and hands every other message to its runner. */
export class IntegrationsWorkerService extends WorkerService {
  override serviceKey: ServiceKey = ServiceKey.INTEGRATIONS
  private interval: ReturnType<typeof setInterval> | null = null
  private processor: IntegrationProcessor | null = null
  private open: (operations: RunnerOperations) => void = () => {}
  /** Other workers may ask before the window has handed over the configuration. */
  private readonly operations = new Promise<RunnerOperations>(resolve => (this.open = resolve))

  override async processMessage(operation: string, payload: unknown): Promise<unknown> {
    if (operation === IntegrationsOperation.INITIALIZE) this.initialize(payload as RuntimeConfig)
    const operations = (await this.operations) as Record<string, (payload: unknown) => unknown>
    this.handleEvent(operation, payload)
    const reply = Object.hasOwn(operations, operation) ? await operations[operation]?.(payload) : undefined
    return reply ?? {}
  }

  private initialize(config: RuntimeConfig): void {
    if (this.processor) return
    const context: IntegrationContext = { $config: config, ...this.getCommsFunctions() }
    const runners = createRunners(context)
    const processor = new IntegrationProcessor(context, runners)
    this.processor = processor

    context.on('calendar-range-change', change => {
      const { vaultId, date, calendarType } = change as CalendarRangeChange
      void processor.processRange(vaultId, getCalendarRange(date, calendarType))
    })
    const operations: RunnerOperations = {
      'integrations start': () => this.start(processor),
      'integrations manual run': ({ vaultId, id }) =>
        void (id ? processor.manualProcessIntegration(vaultId, id) : processor.manualProcessVault(vaultId)),
      'integrations emit': ({ event, payload }) => this.handleEvent(event, payload),
    }
    for (const runner of runners) Object.assign(operations, runner.operations)
    this.open(operations)
  }

  private start(processor: IntegrationProcessor): void {
    if (this.interval) return
    void processor.process(true)
    this.interval = setInterval(() => void processor.process(), TICK)
  }
}
