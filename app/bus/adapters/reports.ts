import type { AppServices } from '@/services'
import type { Adapter } from '../ServiceRegistry'

/** Where crashes are reported to; without an address in the deployment's settings, nowhere. */
export interface CrashReporter {
  captureMessage(message: string): void
  captureException(error: unknown): void
}

export class CrashReportAdapter implements Adapter {
  constructor(private readonly reporter: CrashReporter) {}

  execute(operation: string, payload?: unknown): void {
    try {
      if (operation === 'trackEvent') this.reporter.captureMessage((payload as { message: string }).message)
      else this.reporter.captureException(payload)
    } catch (error) {
      console.error('A crash could not be reported', error)
    }
  }
}

export class AnalyticsAdapter implements Adapter {
  constructor(private readonly services: Partial<Pick<AppServices, 'tracking'>>) {}

  execute(operation: string, payload?: unknown): void {
    const { tracking } = this.services
    try {
      if (operation === 'ping') tracking?.activityPing(payload as string)
      if (operation !== 'track event') return
      const { eventType, properties } = payload as { eventType: string; properties?: Record<string, unknown> }
      tracking?.trackEvent(eventType, properties)
    } catch (error) {
      console.error('A usage event could not be recorded', error)
    }
  }
}
