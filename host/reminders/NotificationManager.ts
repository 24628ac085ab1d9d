import { partition, uniqBy } from 'lodash-es'
import { fillNamePlaceholders } from '@/shared/pageHtml/namePlaceholders'
import { ChangeType, type CalendarEvent, type ChangeRecord, type Integration, type LocalConfig } from '@/shared/records'
import type { Reminded } from '../../bridge/HostEvents'
import { followTimeZone } from '../followTimeZone'
import { scopedLogger } from '../log/scopedLogger'
import { GRACE, isTask, VaultReminders, type Job, type Remindable } from './VaultReminders'

const log = scopedLogger('reminders')

const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE
/** Timers stand still while the machine sleeps and know nothing of a clock that is set, so we look at it often. */
const LONGEST_WAIT = MINUTE
/** A timer that is later than this has slept, or the clock was set. */
const LATE = 10_000
/** So long after a start or a sleep, what has begun does not ring: another device may have ticked it meanwhile. */
const PATIENCE = 15_000
/** Of what has rung, the next run has to know only what is still to begin. That is among the last. */
const MOST_KEPT = 100

export interface DueReminder extends Reminded {
  title: string
  body: string
}

/** What the next run of velnor has to know. */
export interface ReminderMemory {
  /** Everything up to then has rung. */
  rungUntil: number
  rung: string[]
}

interface Vault {
  reminders: VaultReminders
  jobs: Map<string, Job[]>
  isRead: boolean
}

/** Rings the reminders of all vaults. It knows every record, and keeps jobs for the next day or two. */
export class NotificationManager {
  private readonly vaults = new Map<string, Vault>()
  private readonly rung: Set<string>
  private lookedAt = Date.now()
  /** The time up to which there are jobs. */
  private until = Date.now() + 2 * DAY
  /** What has begun by now rings from then on. */
  private waitsUntil = 0
  private wakeAt = Infinity
  private timeout: NodeJS.Timeout | undefined

  /** `former` is what the last run has left. */
  constructor(
    private readonly ring: (reminder: DueReminder) => void,
    private readonly former?: ReminderMemory,
  ) {
    this.rung = new Set(former?.rung)
    this.look()
  }

  get memory(): ReminderMemory {
    return { rungUntil: Date.now(), rung: [...this.rung].slice(-MOST_KEPT) }
  }

  /**
   * Called when all tasks and events of the vault are known. Nothing rings before: the tick for one day of a repeating
   * task stands on the page of that day, which may come last. What was due while velnor was closed rings now.
   */
  initialize(vaultId: string, localConfig: LocalConfig[], integrations: Integration[]): void {
    const vault = this.vault(vaultId)
    const { defaults, records } = vault.reminders
    for (const integration of integrations) defaults.setIntegration(integration.id, integration)
    defaults.setLocalConfig(localConfig)

    const now = Date.now()
    this.waitsUntil = now + PATIENCE
    // A new window reads the vault again.
    const after = vault.isRead ? now : Math.min(now, this.former?.rungUntil ?? now)
    for (const id of records.keys()) this.schedule(vault, id, after)
    vault.isRead = true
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
    const hasJumped = now - this.wakeAt > LATE || this.lookedAt - now > LONGEST_WAIT
    if (hasJumped) this.waitsUntil = now + PATIENCE
    if (followTimeZone() || hasJumped || this.until - now < DAY) this.renewJobs(now)
    for (const [vaultId, vault] of this.vaults) this.ringDue(vaultId, vault, now)
    this.lookedAt = now

    this.wakeAt = Infinity
    const jobs = [...this.vaults.values()].flatMap(vault => [...vault.jobs.values()].flat())
    const moments = [now + LONGEST_WAIT, this.waitsUntil, ...jobs.map(({ at }) => at)]
    this.wakeBy(Math.min(...moments.filter(time => time > now)))
  }

  private vault(vaultId: string): Vault {
    const known = this.vaults.get(vaultId)
    if (known) return known
    const vault = { reminders: new VaultReminders(this.rung), jobs: new Map<string, Job[]>(), isRead: false }
    this.vaults.set(vaultId, vault)
    return vault
  }

  private set(vaultId: string, id: string, record: Remindable | null): void {
    const vault = this.vault(vaultId)
    this.reschedule(vault, vault.reminders.set(id, record))
  }

  /** Makes the jobs of changed records anew. What is due by now rings first. */
  private reschedule(vault: Vault, ids: Iterable<string>): void {
    const now = Date.now()
    if (now >= this.wakeAt) this.look()
    for (const id of ids) this.schedule(vault, id, now)
  }

  /** A moment before `after` yields no job, unless it still waits to ring. */
  private schedule({ reminders, jobs }: Vault, id: string, after: number): void {
    const waiting = (jobs.get(id) ?? []).map(({ at }) => at - 1)
    jobs.delete(id)
    try {
      const own = reminders.jobsOf(id, { after: Math.min(after, ...waiting), until: this.until })
      if (own.length > 0) jobs.set(id, own)
      for (const { at } of own) this.wakeBy(at)
    } catch (error) {
      log.error('Schedule a reminder', error)
    }
  }

  private renewJobs(now: number): void {
    this.until = now + 2 * DAY
    const after = Math.min(now, this.lookedAt)
    for (const vault of this.vaults.values())
      for (const id of vault.reminders.records.keys()) this.schedule(vault, id, after)
  }

  private ringDue(vaultId: string, { jobs, reminders }: Vault, now: number): void {
    const isWaiting = now < this.waitsUntil
    for (const [id, own] of jobs) {
      const [due, others] = partition(own, ({ at, start }) => at <= now && !(isWaiting && start < now))
      jobs.set(id, others)
      for (const job of uniqBy(due, 'start')) {
        if (now - job.start > GRACE) continue
        reminders.noteRung(job)
        this.ring(describe(job, vaultId, reminders, now))
      }
    }
  }

  private wakeBy(time: number): void {
    if (time >= this.wakeAt) return
    const now = Date.now()
    this.wakeAt = Math.max(now, time)
    clearTimeout(this.timeout)
    this.timeout = setTimeout(() => this.look(), this.wakeAt - now).unref()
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
