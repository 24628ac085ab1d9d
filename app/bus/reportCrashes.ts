import type { App } from 'vue'
import type { RuntimeConfig } from '@/shared/config'
import { CrashReporter } from '@/shared/CrashReporter'

/** Whatever nobody in the window has caught. What a worker has not caught comes here too, as a bare message. */
export function reportCrashes(app: App, config: RuntimeConfig): CrashReporter {
  const reporter = new CrashReporter(config)
  window.addEventListener('error', ({ error, message }) => reporter.report('window', error ?? message))
  window.addEventListener('unhandledrejection', ({ reason }) => reporter.report('window', reason))
  app.config.errorHandler = error => {
    console.error(error)
    reporter.report('window', error)
  }
  return reporter
}
