import { format, isToday } from 'date-fns'
import { uniqBy } from 'lodash-es'
import { fillNamePlaceholders } from '@/shared/pageHtml/namePlaceholders'
import { ChangeType, type CalendarEvent, type ChangeRecord, type Integration, type LocalConfig } from '@/shared/records'
import type { Reminded } from '../../bridge/HostEvents'
import { followTimeZone } from '../followTimeZone'
import { scopedLogger } from '../log/scopedLogger'
import { isTask, VaultReminders, type Job, type Remindable, type RingMemory } from './VaultReminders'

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
  /** Of which all records are known. */
  complete: Set<Reminded['kind']>
  jobs: Map<string, Job[]>
}

/** Rings the reminders of all vaults. It knows every record, and keeps jobs for the next day or two. */
export class NotificationManager {
  private readonly vaults = new Map<string, Vault>()
  /** The time for which there are jobs. Everything up to `after` has rung. */
  private readonly range = { after: Date.now(), until: Date.now() + 2 * DAY }
  /**
   * Up to when everything had rung before the clock last jumped ahead, as it does after a sleep. If the clock was wrong
   * and is set back, ringing goes on from there.
   */
  private leaptFrom = Date.now()
  private wakeAt = Infinity
  private timeout: NodeJS.Timeout | undefined

  /** `formerMemory` is what the last run has left, by vault. */
  constructor(
    private readonly ring: (reminder: DueReminder) => void,
    private readonly formerMemory: Record<string, RingMemory> = {},
  ) {
    this.look()
  }

  /** What the next run has to know, by vault. Until all tasks of a vault are known, that is what the last one has left. */
  get memory(): Record<string, RingMemory> {
    const known = [...this.vaults].filter(([, { complete }]) => complete.has('task'))
    const after = Date.now() - GRACE
    return {
      ...this.formerMemory,
      ...Object.fromEntries(known.map(([vaultId, { reminders }]) => [vaultId, reminders.memory(after)])),
    }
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
    if (type !== ChangeType.DELETE) return this.set(vaultId, key, obj, Date.now())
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

  /** All tasks, or all events, of a vault that was opened are known. */
  complete(vaultId: string, kind: Reminded['kind']): void {
    this.vault(vaultId).complete.add(kind)
  }

  /** What a reminder says by now: nothing if its task is done, gone or at another time. */
  present(about: Reminded): DueReminder | null | undefined {
    const vault = this.vaults.get(about.vaultId)
    if (!vault?.complete.has(about.kind)) return undefined
    const { reminders } = vault
    if (!reminders.isDue(about)) return null
    return describe({ ...about, record: reminders.records.get(about.id)! }, about.vaultId, reminders, Date.now())
  }

  removeVault(vaultId: string): void {
    this.vaults.delete(vaultId)
    delete this.formerMemory[vaultId]
  }

  /** Rings what is due. */
  look(): void {
    const now = Date.now()
    const isSetBack = this.isSetBack(now)
    // The clock was wrong and has been set right. What was skipped, or rang too early, is still to come.
    if (isSetBack) this.range.after = this.leaptFrom
    else if (now - this.range.after > 2 * LONGEST_WAIT) this.leaptFrom = this.range.after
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
    const vault = {
      reminders: new VaultReminders(this.formerMemory[vaultId]),
      complete: new Set<Reminded['kind']>(),
      jobs: new Map<string, Job[]>(),
    }
    this.vaults.set(vaultId, vault)
    return vault
  }

  private set(vaultId: string, id: string, record: Remindable | null, changedAt?: number): void {
    const vault = this.vault(vaultId)
    this.reschedule(vault, vault.reminders.set(id, record, changedAt))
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
        reminders.rungFor.set(id, job.start)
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
  const when = minutes > 0 ? `in ${minutes} ${minutes === 1 ? 'minute' : 'minutes'}` : 'now'
  const isOver = minutes < 0
  const said = isTask(record)
    ? ({
        kind: 'task',
        title: fillNamePlaceholders(record.text, nameOfEvent).trim(),
        body: isOver ? `Was due ${pastTime(start)}` : `Due ${when}`,
      } as const)
    : ({
        kind: 'event',
        title: record.summary,
        body: isOver ? `Started ${pastTime(start)}` : `Starts ${when}`,
      } as const)
  return { ...said, title: said.title || 'Untitled', id: record.id, occurrenceId, start, vaultId }
}

function pastTime(start: number): string {
  const time = new Date(start).toLocaleTimeString(undefined, { timeStyle: 'short' })
  return isToday(start) ? `at ${time}` : `on ${format(start, 'EEEE, d MMMM')} at ${time}`
}
