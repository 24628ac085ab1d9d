import { deserializeTaskDateObject, extractDate, toDayKey } from '@/shared/dates'
import { readAttribute, taskElementPattern } from '@/shared/pageHtml/patterns'
import { TOLD_TO_ALL, type StoredDocument } from '@/shared/records'
import type { Fields } from '../../base/BaseIndexedDB'
import type { WorkerContext } from '../../context'
import { isEmptyDescription } from './descriptions'
import type { LegacyRecord } from './LegacyRecord'
import { findPlaceholders, replacePlaceholders } from './placeholders'
import { regroupTaskItems } from './regroupTaskItems'
import { createDescriptionPage, createFolders, createInbox, newDailyPage } from './supportingRecords'
import { taskListItemHtml } from './taskListItemHtml'

/**
 * Writes the tasks and events of an old vault, which were records of their own, into its pages. Without old tasks
 * it does nothing: in a vault of today the same events are live.
 */
export class Migrator {
  private readonly folders: ReturnType<typeof createFolders>
  private readonly legacy = new Map<string, LegacyRecord>()
  private readonly pages = new Map<string, StoredDocument>()
  private readonly dailyPages = new Map<string, StoredDocument>()
  /** In the form in which they will be saved: of stored pages only the content. */
  private readonly updates = new Map<string, Fields<StoredDocument> & { content: string }>()
  private readonly idsInPages = new Set<string>()
  private readonly withoutPage: string[] = []
  private hasDescriptions = false

  constructor(
    private readonly vaultId: string,
    private readonly context: WorkerContext,
    private readonly dryRun = false,
  ) {
    this.folders = createFolders(vaultId)
  }

  async initialize(): Promise<void> {
    const { Documents, Tasks, Events } = this.context.$deviceService
    const tasks = await Tasks.list(this.vaultId)
    if (tasks.length === 0) return
    const events = await Events.list(this.vaultId, undefined, ({ calendarId }) => calendarId === 'velnor')
    for (const { status: _status, ...task } of tasks) this.legacy.set(task.id, { ...task, type: 'task' })
    for (const { status: _status, ...event } of events) this.legacy.set(event.id, { ...event, type: 'event' })
    for (const page of await Documents.list(this.vaultId)) {
      if (page.dailyDoc) this.dailyPages.set(page.dailyDoc, page)
      else this.pages.set(page.id, page)
    }
  }

  async run(): Promise<void> {
    if (this.legacy.size === 0) return
    for (const page of [...this.pages.values(), ...this.dailyPages.values()]) this.processPage(page)
    this.processNoPage()
    this.fillInbox()
    await this.saveAll()
    // Last, so that a run which fails leaves them for the next one.
    await this.cleanup()
  }

  /** The records that a page shows take the place of their placeholders. */
  private processPage(page: StoredDocument): void {
    // From a run that did not come to its end.
    for (const [, attributes = ''] of (page.content ?? '').matchAll(taskElementPattern)) {
      this.idsInPages.add(readAttribute(attributes, 'id') ?? '')
    }
    const ids = findPlaceholders(page.content)
    if (ids.length === 0) return
    const content = ids.reduce((html, id) => {
      this.idsInPages.add(id)
      return replacePlaceholders(html, id, this.toTask(this.legacy.get(id) ?? { id }))
    }, page.content)
    this.updates.set(page.id, { id: page.id, content })
  }

  /** Records that no page shows go to the page of their day, the newest on top, or to the inbox. */
  private processNoPage(): void {
    const rest = [...this.legacy.values()].filter(({ id }) => !this.idsInPages.has(id)).sort(byAge)
    for (const record of rest) {
      const task = this.toTask(record)
      const start = extractDate(deserializeTaskDateObject(record.start))
      if (start) this.putOnDay(toDayKey(start), task)
      else this.withoutPage.push(task)
    }
  }

  private putOnDay(dayKey: string, task: string): void {
    const stored = this.dailyPages.get(dayKey)
    const page = stored ?? newDailyPage(this.vaultId, dayKey)
    this.dailyPages.set(dayKey, page)
    const update = this.updates.get(page.id) ?? (stored ? { id: page.id, content: page.content } : page)
    this.updates.set(page.id, { ...update, content: task + (update.content ?? '') })
  }

  /** A description becomes a page of its own, to which the task links. */
  private toTask(record: LegacyRecord): string {
    if (isEmptyDescription(record.description)) return taskListItemHtml(record)
    const page = createDescriptionPage(this.vaultId, this.folders.descriptions.id, record)
    this.updates.set(page.id, page)
    this.hasDescriptions = true
    return taskListItemHtml(record, page.id)
  }

  private fillInbox(): void {
    if (this.withoutPage.length === 0) return
    const inbox = createInbox(this.vaultId, this.folders.tasks.id, `<ul>${this.withoutPage.join('')}</ul>`)
    const earlier = this.updates.get(inbox.id)?.content ?? this.pages.get(inbox.id)?.content ?? ''
    this.updates.set(inbox.id, { ...inbox, content: inbox.content + earlier })
  }

  private async saveAll(): Promise<void> {
    const pages = [...this.updates.values()].map(page => ({ ...page, content: regroupTaskItems(page.content) }))
    if (pages.length > 0) this.context.emit('toast', 'sidebar-update', undefined)
    if (this.dryRun) return

    const { Projects, Documents } = this.context.$deviceService
    const options = { clientId: TOLD_TO_ALL }
    const { tasks, descriptions } = this.folders
    if (this.hasDescriptions || this.withoutPage.length > 0) await Projects.save(this.vaultId, tasks, options)
    if (this.hasDescriptions) await Projects.save(this.vaultId, descriptions, options)
    await Documents.saveBulk(this.vaultId, pages, options)
  }

  private async cleanup(): Promise<void> {
    if (this.dryRun) return
    const { Tasks, Events } = this.context.$deviceService
    const records = [...this.legacy.values()]
    const options = { writeToDevice: true }
    await Events.deleteBulk(
      this.vaultId,
      records.filter(({ type }) => type === 'event'),
      options,
    )
    await Tasks.deleteBulk(
      this.vaultId,
      records.filter(({ type }) => type === 'task'),
      options,
    )
  }
}

function byAge(a: LegacyRecord, b: LegacyRecord): number {
  const time = ({ createdAt, updatedAt }: LegacyRecord) => new Date(createdAt ?? updatedAt ?? NaN).getTime()
  return time(a) - time(b) || 0
}
