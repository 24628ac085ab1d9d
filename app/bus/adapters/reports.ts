import type { AppServices } from '@/services'
import type { Adapter } from '../ServiceRegistry'

/** Errors of the workers come together in the window's log. */
export class CrashReportAdapter implements Adapter {
  execute(operation: string, payload?: unknown): void {
    if (operation === 'trackEvent') console.warn((payload as { message: string }).message)
    else console.error('A worker reported an error', payload)
  }
}

export class AnalyticsAdapter implements Adapter {
  constructor(private readonly services: Pick<AppServices, 'tracking'>) {}

  execute(operation: string, payload?: unknown): void {
    const { tracking } = this.services
    try {
      if (operation === 'ping') tracking.activityPing(payload as string)
      if (operation !== 'track event') return
      const { eventType, properties } = payload as { eventType: string; properties?: Record<string, unknown> }
      tracking.trackEvent(eventType, properties)
    } catch (error) {
      console.error('A usage event could not be recorded', error)
    }
  }
}
