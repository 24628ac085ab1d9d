import type { RuntimeConfig } from './config'

type Deployment = Partial<Pick<RuntimeConfig, 'crashReportUrl' | 'env' | 'version' | 'os' | 'platform'>>

/** An error in a loop must not become a flood. */
const MOST_REPORTS = 50
const LONGEST_TEXT = 8000

/** Sends errors to where the deployment's settings say, and to nowhere while these are empty. */
export class CrashReporter {
  private readonly sent = new Set<string>()

  constructor(private readonly deployment: Deployment) {}

  report(origin: 'window' | 'worker' | 'host', cause: unknown, level: 'error' | 'message' = 'error'): void {
    const { crashReportUrl, env, version, os, platform } = this.deployment
    if (!crashReportUrl || this.sent.size >= MOST_REPORTS) return
    const text = withoutQueries(describe(cause)).slice(0, LONGEST_TEXT)
    if (this.sent.has(text)) return
    this.sent.add(text)

    const body = JSON.stringify({ origin, level, text, environment: env, version, os, platform })
    // A report that fails would be one more to report.
    fetch(crashReportUrl, { method: 'POST', body, mode: 'no-cors' }).catch(() => {})
  }
}

/** Other objects may be records with what somebody wrote. */
function describe(cause: unknown): string {
  if (!(cause instanceof Error)) return typeof cause === 'string' ? cause : Object.prototype.toString.call(cause)
  const own = cause.stack?.includes(cause.message) ? cause.stack : `${cause.name}: ${cause.message}`
  return cause.cause === undefined ? own : `${own}\nbecause of ${describe(cause.cause)}`
}

/** Tokens travel there. */
function withoutQueries(text: string): string {
  return text.replace(/\?[\w%.-]+=[^\s"')]*/g, '?…')
}
