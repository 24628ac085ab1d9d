import { partition, uniqBy } from 'lodash-es'
import { fillNamePlaceholders } from '@/shared/pageHtml/namePlaceholders'
import { ChangeType, type CalendarEvent, type ChangeRecord, type Integration, type LocalConfig } from '@/shared/records'
import type { ReminderSettings } from '../../bridge/DeviceRequests'
import type { Reminded } from '../../bridge/HostEvents'
import { followTimeZone } from '../followTimeZone'
import { scopedLogger } from '../log/scopedLogger'
import { GRACE, isTask, VaultReminders, type Job, type Remindable, type RungReminders } from './VaultReminders'

const log = scopedLogger('reminders')

const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE
/** Timers stand still while the machine sleeps and know nothing of a clock that is set, so we look at it often. */
const LONGEST_WAIT = MINUTE
/** A timer that is later than this has slept, or the clock was set. */
const LATE = 10_000
/** Another device may have ticked what has begun by now. So long it waits for the cloud to say so. */
const PATIENCE = 15_000
/** What the cloud has said takes a moment to come here. */
const DELIVERY_TIME = 1000

export interface DueReminder extends Reminded {
  title: string
  body: string
}

/** What the next run of velnor has to know. */
export interface ReminderMemory {
  rungUntil: number
  rung: [moment: string, { at: number; start: number }][]
}

interface Vault {
  reminders: VaultReminders
  jobs: Map<string, Job[]>
  /** Nothing rings before: who has ticked a day of a repeating task has done so on another page, which may come last. */
  isRead: boolean
  isInCloud: boolean
  /** In a cloud vault, what has begun by now rings from then on. */
  waitsUntil: number
  /** Everything up to then has rung, as far as it does not wait. */
  rungUntil: number
}

/** Rings the reminders of all vaults. It knows every record, and keeps jobs for the next day or two. */
export class NotificationManager {
  private readonly vaults = new Map<string, Vault>()
  private readonly rung: RungReminders
  private lookedAt = Date.now()
  /** The time up to which there are jobs. */
  private until = Date.now() + 2 * DAY
  private wakeAt = Infinity
  private timeout: NodeJS.Timeout | undefined

  /** `former` is what the last run has left. */
  constructor(
    private readonly ring: (reminder: DueReminder) => void,
    private readonly former: Partial<ReminderMemory> = {},
  ) {
    this.rung = new Map(former.rung)
    this.look()
  }

  get memory(): ReminderMemory {
    const now = Date.now()
    return { rungUntil: now, rung: [...this.rung].filter(([, { start }]) => now - start <= GRACE) }
  }

  /** Called when all tasks and events of the vault are known. What was due while velnor was closed rings now. */
  initialize({ vaultId, isInCloud, localConfig, integrations }: ReminderSettings): void {
    const vault = this.vault(vaultId)
    for (const integration of integrations) vault.reminders.defaults.setIntegration(integration.id, integration)
    this.updateLocalConfig(vaultId, localConfig)
    vault.isInCloud = isInCloud
    vault.isRead = true
  }

  /** The vault has all that other devices have changed. */
  followSync(vaultId: string): void {
    // Nobody may have noticed yet that the machine has slept.
    this.look()
    const vault = this.vault(vaultId)
    const soon = Date.now() + DELIVERY_TIME
    if (vault.waitsUntil <= soon) return
    vault.waitsUntil = soon
    this.wakeBy(soon)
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
    if (isSetBack || now - this.wakeAt > LATE)
      for (const vault of this.vaults.values()) vault.waitsUntil = now + PATIENCE
    if (followTimeZone() || isSetBack || Math.abs(this.until - now - 1.5 * DAY) > DAY / 2) this.renewJobs(now)
    for (const [vaultId, vault] of this.vaults) if (vault.isRead) this.ringDue(vaultId, vault, now)
    this.lookedAt = now

    this.wakeAt = Infinity
    const moments = [...this.vaults.values()].flatMap(({ jobs, waitsUntil }) => [
      waitsUntil,
      ...[...jobs.values()].flat().map(({ at }) => at),
    ])
    this.wakeBy(moments.reduce((first, time) => (time > now ? Math.min(first, time) : first), now + LONGEST_WAIT))
  }

  private vault(vaultId: string): Vault {
    const known = this.vaults.get(vaultId)
    if (known) return known
    const now = Date.now()
    const vault = {
      reminders: new VaultReminders(this.rung),
      jobs: new Map<string, Job[]>(),
      isRead: false,
      isInCloud: false,
      waitsUntil: now + PATIENCE,
      rungUntil: Math.min(now, this.former.rungUntil ?? now),
    }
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
    else if (vault.isRead && !waits(vault, now)) vault.rungUntil = Math.max(vault.rungUntil, now)
    for (const id of ids) this.schedule(vault, id)
  }

  /** Whether the clock was set back by more than the small corrections of every day. */
  private isSetBack(now: number): boolean {
    return this.lookedAt - now > LONGEST_WAIT
  }

  private schedule({ reminders, jobs, rungUntil }: Vault, id: string): void {
    jobs.delete(id)
    try {
      const own = reminders.jobsOf(id, { after: rungUntil, until: this.until })
      if (own.length > 0) jobs.set(id, own)
      for (const { at } of own) this.wakeBy(at)
    } catch (error) {
      log.error('Schedule a reminder', error)
    }
  }

  private renewJobs(now: number): void {
    this.until = now + 2 * DAY
    for (const vault of this.vaults.values()) {
      vault.rungUntil = Math.min(now, vault.rungUntil)
      for (const id of vault.reminders.records.keys()) this.schedule(vault, id)
    }
  }

  private ringDue(vaultId: string, vault: Vault, now: number): void {
    const { jobs, reminders } = vault
    const isWaiting = waits(vault, now)
    for (const [id, own] of jobs) {
      const [due, others] = partition(own, ({ at, start }) => at <= now && !(isWaiting && start < now))
      jobs.set(id, others)
      for (const job of uniqBy(due, 'start')) {
        if (now - job.start > GRACE) continue
        reminders.noteRung(job)
        this.ring(describe(job, vaultId, reminders, now))
      }
    }
    if (!isWaiting) vault.rungUntil = Math.max(vault.rungUntil, now)
  }

  private wakeBy(time: number): void {
    if (time >= this.wakeAt) return
    const now = Date.now()
    this.wakeAt = Math.max(now, time)
    clearTimeout(this.timeout)
    this.timeout = setTimeout(() => this.look(), this.wakeAt - now).unref()
  }
}

/** Whether what has begun by now waits for the cloud: another device may have ticked it. */
function waits({ isInCloud, waitsUntil }: Vault, now: number): boolean {
  return isInCloud && now < waitsUntil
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
