import { uniqBy } from 'lodash-es'
import { fillNamePlaceholders } from '@/shared/pageHtml/namePlaceholders'
import { ChangeType, type CalendarEvent, type ChangeRecord, type Integration, type LocalConfig } from '@/shared/records'
import type { Reminded } from '../../bridge/HostEvents'
import { followTimeZone } from '../followTimeZone'
import { scopedLogger } from '../log/scopedLogger'
import { isTask, VaultReminders, type Job, type Remindable } from './VaultReminders'

const log = scopedLogger('reminders')

const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE
/** Timers stand still while the machine sleeps and know nothing of a clock that is set, so we look at it often. */
const LONGEST_WAIT = MINUTE
/** A reminder that was due while the machine slept still rings, unless its task or event began longer ago than this. */
const GRACE = 5 * MINUTE

export interface DueReminder extends Reminded {
  title: string
  body: string
}

interface Vault {
  reminders: VaultReminders
  jobs: Map<string, Job[]>
}

/** Rings the reminders of all vaults. It knows every record, and keeps jobs for the next day or two. */
export class NotificationManager {
  private readonly vaults = new Map<string, Vault>()
  /** The time for which there are jobs. Everything up to `after` has rung. */
  private readonly range = { after: Date.now(), until: Date.now() + 2 * DAY }
  private wakeAt = Infinity
  private timeout: NodeJS.Timeout | undefined

  constructor(private readonly ring: (reminder: DueReminder) => void) {
    this.look()
  }

  initialize(vaultId: string, localConfig: LocalConfig[], integrations: Integration[]): void {
    const { defaults } = this.vault(vaultId).reminders
    for (const integration of integrations) defaults.setIntegration(integration.id, integration)
    this.updateLocalConfig(vaultId, localConfig)
  }

  scheduleEvents(records: Remindable[]): void {
    for (const record of records) if (record.vaultId) this.set(record.vaultId, record.id, record)
  }

  updateEvent(vaultId: string, { type, key, obj, oldObj }: ChangeRecord<Remindable>): void {
    if (type !== ChangeType.DELETE) return this.set(vaultId, key, obj)
    // The task may have moved to another page, and its new page was reported before the old one. Then it stays.
    const known = this.vault(vaultId).reminders.records.get(key)
    const hasMoved = known && oldObj && isTask(known) && isTask(oldObj) && known.page !== oldObj.page
    if (!hasMoved) this.set(vaultId, key, null)
  }

  updateIntegration(vaultId: string, { type, key, obj }: ChangeRecord<Integration>): void {
    const vault = this.vault(vaultId)
    const { defaults, records } = vault.reminders
    const ids = [...records.values()]
      .filter(record => !isTask(record) && record.integrationId === key)
      .map(({ id }) => id)
    defaults.setIntegration(key, type === ChangeType.DELETE ? null : obj)
    if (type === ChangeType.DELETE) for (const id of ids) vault.reminders.set(id, null)
    this.reschedule(vault, ids)
  }

  updateLocalConfig(vaultId: string, localConfig: LocalConfig[]): void {
    const vault = this.vault(vaultId)
    vault.reminders.defaults.setLocalConfig(localConfig)
    this.reschedule(vault, vault.reminders.records.keys())
  }

  /** Whether the task is still to be done then, or the event still begins then. */
  isDue(about: Reminded): boolean {
    return this.vaults.get(about.vaultId)?.reminders.isDue(about) ?? false
  }

  removeVault(vaultId: string): void {
    this.vaults.delete(vaultId)
  }

  /** Rings what is due. */
  look(): void {
    const now = Date.now()
    const isSetBack = this.isSetBack(now)
    if (followTimeZone() || isSetBack || Math.abs(this.range.until - now - 1.5 * DAY) > DAY / 2) this.renewRange(now)
    for (const [vaultId, vault] of this.vaults) this.ringDue(vaultId, vault, now)
    this.range.after = Math.max(now, this.range.after)

    this.wakeAt = Infinity
    const jobs = [...this.vaults.values()].flatMap(vault => [...vault.jobs.values()].flat())
    this.wakeBy(jobs.reduce((first, { at }) => Math.min(first, at), now + LONGEST_WAIT))
  }

  private vault(vaultId: string): Vault {
    const known = this.vaults.get(vaultId)
    if (known) return known
    const vault = { reminders: new VaultReminders(), jobs: new Map<string, Job[]>() }
    this.vaults.set(vaultId, vault)
    return vault
  }

  private set(vaultId: string, id: string, record: Remindable | null): void {
    const vault = this.vault(vaultId)
    this.reschedule(vault, vault.reminders.set(id, record))
  }

  /** Makes the jobs of changed records anew. A past moment yields none, so what is due by now rings first. */
  private reschedule(vault: Vault, ids: Iterable<string>): void {
    const now = Date.now()
    if (now >= this.wakeAt || this.isSetBack(now)) this.look()
    else this.range.after = Math.max(this.range.after, now)
    for (const id of ids) this.schedule(vault, id)
  }

  /** Whether the clock was set back by more than the small corrections of every day. */
  private isSetBack(now: number): boolean {
    return this.range.after - now > LONGEST_WAIT
  }

  private schedule({ reminders, jobs }: Vault, id: string): void {
    jobs.delete(id)
    try {
      const own = reminders.jobsOf(id, this.range)
      if (own.length > 0) jobs.set(id, own)
      for (const { at } of own) this.wakeBy(at)
    } catch (error) {
      log.error('Schedule a reminder', error)
    }
  }

  private renewRange(now: number): void {
    this.range.after = Math.min(now, Math.max(this.range.after, now - DAY))
    this.range.until = now + 2 * DAY
    for (const vault of this.vaults.values()) for (const id of vault.reminders.records.keys()) this.schedule(vault, id)
  }

  private ringDue(vaultId: string, { jobs, reminders }: Vault, now: number): void {
    for (const [id, own] of jobs) {
      const due = own.filter(({ at, start }) => at <= now && now - start <= GRACE)
      jobs.set(
        id,
        own.filter(({ at }) => at > now),
      )
      for (const job of uniqBy(due, 'start')) {
        reminders.noteRung(job)
        this.ring(describe(job, vaultId, reminders, now))
      }
    }
  }

  private wakeBy(time: number): void {
    if (time >= this.wakeAt) return
    this.wakeAt = time
    clearTimeout(this.timeout)
    this.timeout = setTimeout(() => this.look(), Math.max(0, time - Date.now())).unref()
  }
}

/** The text says how many minutes are left, not for how many the reminder was set: it may ring late. */
function describe(
  { record, occurrenceId, start }: Omit<Job, 'at'>,
  vaultId: string,
  { records }: VaultReminders,
  now: number,
): DueReminder {
  const nameOfEvent = (id: string) => (records.get(id) as Partial<CalendarEvent> | undefined)?.summary
  const minutes = Math.round((start - now) / MINUTE)
  const when = minutes > 0 ? `in ${lengthOf(minutes)}` : 'now'
  const isOver = minutes < 0
  const said = isTask(record)
    ? ({
        kind: 'task',
        title: fillNamePlaceholders(record.text, nameOfEvent).trim(),
        body: isOver ? `Was due at ${timeOf(start)}` : `Due ${when}`,
      } as const)
    : ({
        kind: 'event',
        title: record.summary,
        body: isOver ? `Started at ${timeOf(start)}` : `Starts ${when}`,
      } as const)
  return { ...said, title: said.title || 'Untitled', id: record.id, occurrenceId, start, vaultId }
}

/** From two hours on in whole hours, and from two days on in whole days. */
function lengthOf(minutes: number): string {
  const hours = Math.floor(minutes / 60)
  if (hours >= 48) return `${Math.floor(hours / 24)} days`
  if (hours >= 2) return `${hours} hours`
  return minutes === 1 ? '1 minute' : `${minutes} minutes`
}

function timeOf(start: number): string {
  return new Date(start).toLocaleTimeString(undefined, { timeStyle: 'short' })
}
