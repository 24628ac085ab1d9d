import { spawn, type ChildProcess } from 'node:child_process'
import { readdir, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { watch, type FSWatcher } from 'chokidar'
import { APPLE_FULL_ACCESS, type AppleCalendar, type AppleEvent } from '@/shared/integrations'
import { runProgram } from '../shell/system/runProgram'
import { helperScript } from './helperScript'

const SCRIPT_RUNNER = 'osascript'
const scriptArguments = ['-l', 'JavaScript', '-e', helperScript]

export interface AppleCalendarListener {
  onChange: () => void
  log: (line: string) => void
}

/** The calendars of macOS, through a helper script. */
export class AppleCalendarNativeAPI {
  private watching: Promise<{ watcher: FSWatcher; helper: ChildProcess } | null> | null = null

  constructor(
    private readonly notificationPath: string,
    private readonly listener: AppleCalendarListener,
  ) {}

  async getAuthorizationStatus(): Promise<number> {
    const status = Number(await this.call('getAuthorizationStatus'))
    this.log(`getAuthorizationStatus: ${status}`)
    // A helper that starts before the person has allowed access never hears of a change.
    if (status === APPLE_FULL_ACCESS) await (this.watching ??= this.watchChanges())
    return status
  }

  async requestAccess(): Promise<boolean> {
    await readdir(join(homedir(), 'Library', 'Calendars')).then(
      () => this.log('requestAccess: readdir success'),
      (error: Error) => this.log(`requestAccess: readdir error${error.message}`),
    )
    const { granted, error } = (await this.call('requestAccess')) as { granted: number; error: number }
    this.log(`requestAccess: ${granted} ${error}`)
    if (error !== 0) throw new Error('error while requesting access to apple calendar')
    return granted === 1
  }

  getCalendars(): Promise<AppleCalendar[]> {
    return this.list('getCalendars')
  }

  /** `from` and `to` are days, counted from today. */
  getEvents(from = -7, to = 7): Promise<AppleEvent[]> {
    return this.list('getEvents', String(from), String(to))
  }

  async stop(): Promise<void> {
    const watching = await this.watching
    watching?.helper.kill()
    await watching?.watcher.close()
  }

  private async watchChanges(): Promise<{ watcher: FSWatcher; helper: ChildProcess } | null> {
    const report = (error: unknown) => this.log(`error: ${(error as Error).message}`)
    try {
      await writeFile(this.notificationPath, '')
      const watcher = watch(this.notificationPath).on('change', this.listener.onChange).on('error', report)
      await new Promise<void>(resolve => watcher.once('ready', resolve))
      const call = [...scriptArguments, 'setNotificationPath', this.notificationPath]
      return { watcher, helper: spawn(SCRIPT_RUNNER, call, { stdio: 'ignore' }).on('error', report) }
    } catch (error) {
      report(error)
      return null
    }
  }

  private async list<Item>(...call: string[]): Promise<Item[]> {
    try {
      const answer = await this.call(...call)
      return Array.isArray(answer) ? (answer as Item[]) : []
    } catch (error) {
      console.warn(`The system's calendars did not answer ${call[0]}`, error)
      return []
    }
  }

  private async call(...call: string[]): Promise<unknown> {
    return JSON.parse(await runProgram(SCRIPT_RUNNER, [...scriptArguments, ...call]))
  }

  private log(line: string): void {
    this.listener.log(`AppleCalendarNativeAPI: ${line}`)
  }
}
