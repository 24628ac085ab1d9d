import type { AppServices } from '@/services'
import type { CrashReporter } from '@/shared/CrashReporter'
import type { Adapter } from '../ServiceRegistry'

declare module '@/services' {
  interface AppServices {
    crashReporter: CrashReporter
  }
}

/** Errors of the workers come together in the window's log, and go to the crash reporter. */
export class CrashReportAdapter implements Adapter {
  constructor(private readonly services: Pick<AppServices, 'crashReporter'>) {}

  execute(operation: string, payload?: unknown): void {
    const { crashReporter } = this.services
    if (operation === 'trackEvent') {
      const { message } = payload as { message: string }
      console.warn(message)
      crashReporter.report('worker', message, 'message')
    } else {
      console.error('An error was reported', payload)
      crashReporter.report('worker', payload)
    }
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
