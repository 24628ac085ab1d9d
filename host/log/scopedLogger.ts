import { appendFileSync, renameSync, statSync } from 'node:fs'
import type { CrashReporter } from '@/shared/CrashReporter'

/** Where it happened, for whoever reads the log. Never what a person wrote, and never a secret. */
interface Details {
  vaultId?: string
  action?: string
}

export interface Logger {
  error(operation: string, cause: unknown, details?: Details): void
}

const largestFile = 1_000_000
/** Milliseconds in which the same failure is logged only once. On a full disk, writes are tried again and again. */
const restingTime = 3_600_000
const mostRemembered = 1000

let path: string | null = null
let isPrinted = true
let crashReporter: CrashReporter | null = null
const lastTimes = new Map<string, number>()

/** From here on failures are written to this file. `print` also shows them on the console. */
export function openLogFile(file: string, print: boolean): void {
  path = file
  isPrinted = print
  const size = statSync(file, { throwIfNoEntry: false })?.size ?? 0
  if (size > largestFile) renameSync(file, `${file}.old`)
}

export function reportFailuresTo(reporter: CrashReporter): void {
  crashReporter = reporter
}

export function scopedLogger(scope: string): Logger {
  return {
    error(operation, cause, details) {
      const record = { scope, operation, message: describe(cause), ...details }
      if (isRepeated(JSON.stringify(record))) return
      if (isPrinted) console.error(`${scope}: ${operation}`, cause)
      if (path) append(path, `${JSON.stringify({ time: new Date().toISOString(), ...record })}\n`)
      crashReporter?.report('host', `${scope}: ${operation}: ${record.message}`)
    },
  }
}

function isRepeated(failure: string): boolean {
  const isKnown = Date.now() - (lastTimes.get(failure) ?? -Infinity) < restingTime
  if (isKnown) return true
  if (lastTimes.size >= mostRemembered) lastTimes.clear()
  lastTimes.set(failure, Date.now())
  return false
}

/**
 * When the disk is full, the log cannot be written either. Whoever reports a failure can still go on with their work.
 */
function append(file: string, line: string): void {
  try {
    appendFileSync(file, line)
  } catch (error) {
    console.error('The log could not be written', error)
  }
}

function describe(cause: unknown): string {
  if (!(cause instanceof Error)) return String(cause)
  const own = withoutPaths(cause, cause.stack ?? cause.message)
  return cause.cause === undefined ? own : `${own}\nbecause of ${describe(cause.cause)}`
}

/** The system's errors name the file that could not be used, and the file of a page is named after its title. */
function withoutPaths(error: NodeJS.ErrnoException & { dest?: string }, text: string): string {
  const paths = [error.path, error.dest].filter(path => path !== undefined)
  return paths.reduce((rest, path) => rest.replaceAll(path, '…'), text)
}
