import { addDays, isSameDay } from 'date-fns'
import { differenceBy } from 'lodash-es'
import { extractDate, parseDayKey, toDayKey, toMyDayKey } from '@/shared/dates'
import { templateOfDay } from '@/shared/pageHtml/templateDates'
import { ChangeType, type ChangeRecord, type StoredDocument } from '@/shared/records'
import { keyedDebounce } from '@/shared/timing'
import type { BaseIndexedDB } from '../base/BaseIndexedDB'
import { reportUnlessClosed } from '../layer/errors'
import { readDatedTasks, type DatedTask } from './pageTasks'

/** Milliseconds. Pages of days can arrive by hundreds. */
const GATHERING = 500
/** As soon as somebody writes on one of them, the host hears of further ones. */
const DAYS_AHEAD = 30

type UnwrittenDay = Pick<StoredDocument, 'content'> & { dailyDoc: string }

/**
 * The host reminds of the tasks in stored pages. A day in which nobody has written has none, so this tells the host what
 * the template of days says for it. In the page, once there is one, the tasks have the same ids: they ring only once.
 */
export class UnwrittenDays {
  private readonly told = new Map<string, DatedTask[]>()

  constructor(private readonly repository: BaseIndexedDB<StoredDocument>) {}

  /** Tells the host a moment later what has changed. */
  readonly renew = keyedDebounce((vaultId: string) => this.tell(vaultId), GATHERING)

  follow(vaultId: string, { type, key, obj, oldObj }: ChangeRecord<StoredDocument>): void {
    const isOtherDay = type !== ChangeType.UPDATE && Boolean((obj ?? oldObj)?.dailyDoc)
    if (isOtherDay || key === this.templateId(vaultId)) this.renew(vaultId)
  }

  async tell(vaultId: string): Promise<void> {
    if (!this.repository.isDesktop) return
    const { context } = this.repository
    try {
      const tasks = await this.listTasks(vaultId)
      const gone = differenceBy(this.told.get(vaultId) ?? [], tasks, 'id')
      this.told.set(vaultId, tasks)
      if (tasks.length > 0) context.emit('deviceService', 'notification:schedule', tasks)
      // Those that stand in the page of their day by now have moved there, and the host keeps them.
      for (const task of gone) {
        const change = { type: ChangeType.DELETE, key: task.id, obj: null, oldObj: task }
        context.emit('deviceService', 'notification:updateEvent', { vaultId, change })
      }
    } catch (error) {
      reportUnlessClosed(`The host may not remind of the next days of vault ${vaultId}`)(error)
    }
  }

  /** The template with which days begin, while one is in use. */
  async readTemplate(vaultId: string): Promise<StoredDocument | null> {
    const id = this.templateId(vaultId)
    const template = id ? await this.repository.retrieve(vaultId, id) : null
    return template?.archived ? null : template
  }

  /** What My Day shows from today until the last day, where nobody has written. */
  async list(vaultId: string, template: StoredDocument | null, last?: string): Promise<UnwrittenDay[]> {
    if (!template?.content) return []
    const today = parseDayKey(toMyDayKey(new Date()))
    const next = Array.from({ length: DAYS_AHEAD }, (_, distance) => toDayKey(addDays(today, distance)))
    const days = next.filter(day => !last || day <= last)
    const written = await this.repository.table(vaultId).listByIndex('dailyDoc', days)
    return days
      .filter(day => written.every(({ dailyDoc }) => dailyDoc !== day))
      .map(day => ({ dailyDoc: day, content: templateOfDay(template.content, day) }))
  }

  private async listTasks(vaultId: string): Promise<DatedTask[]> {
    const template = await this.readTemplate(vaultId)
    const days = await this.list(vaultId, template)
    return days.flatMap(({ dailyDoc, content }) =>
      readDatedTasks(vaultId, { id: template?.id, content }).filter(
        // What is still to come stands on each day until then.
        ({ start }) => isSameDay(extractDate(start)!, parseDayKey(dailyDoc)),
      ),
    )
  }

  private templateId(vaultId: string): string | null | undefined {
    return this.repository.vault(vaultId)?.preferences?.myDayTemplateId
  }
}
