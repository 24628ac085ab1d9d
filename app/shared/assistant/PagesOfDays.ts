import { toDayKey } from '../dates/days'
import { findTasks } from '../pageHtml/findInPage'
import { notGivenAgain } from '../pageHtml/notGivenAgain'
import type { PageHtml, StoredDocument, Task } from '../records'
import { readRecurringExceptions } from '../recurringExceptions'

interface TaskOfDay extends Pick<Task, 'id' | 'text' | 'completed'> {
  day: string
}

/** What only the pages of days tell of tasks: on which days a repeating one was done, and what has come again since. */
export class PagesOfDays {
  private readonly tasks: TaskOfDay[] = []
  /** By the id of a repeating task, then by the day: whether it was done, and not left out. */
  private readonly settled = new Map<string, Map<string, boolean>>()
  private over: ReadonlySet<string> = new Set()

  read({ dailyDoc: day, content = '', properties }: Partial<StoredDocument>): void {
    if (!day) return
    for (const { id, text, completed } of findTasks(content)) this.tasks.push({ id, text, completed, day })
    const { completed, deleted } = readRecurringExceptions({ dailyDoc: day, properties })
    for (const id of [...completed, ...deleted]) {
      this.settled.set(id, (this.settled.get(id) ?? new Map<string, boolean>()).set(day, completed.includes(id)))
    }
  }

  /** Once all are read. `template` is the text with which days begin now. */
  findOver(template: PageHtml): void {
    const today = toDayKey(new Date())
    const missed = this.tasks.filter(({ day, completed }) => !completed && day < today)
    const open = new Set(notGivenAgain(missed, this.tasks, { dayOf: ({ day }) => day, today, template }))
    this.over = new Set(missed.flatMap(task => (open.has(task) ? [] : task.id)))
  }

  /** Whether a template has given the same words to a later day. */
  isOver(taskId: string): boolean {
    return this.over.has(taskId)
  }

  /** The days on which a repeating task was done, with true, or left out. */
  settledDaysOf(taskId: string): ReadonlyMap<string, boolean> {
    return this.settled.get(taskId) ?? new Map<string, boolean>()
  }
}
