import { extractDate, parseStoredDate } from '@/shared/dates'
import { readAttribute, taskElementPattern } from '@/shared/pageHtml/patterns'
import { namePlaceholder } from '@/shared/pageHtml/namePlaceholders'
import { plainWords, type NameOf } from '@/shared/pageHtml/plainWords'
import { ChangeType, type ChangeRecord, type StoredDocument, type Task } from '@/shared/records'
import { readRecurringExceptions } from '@/shared/recurringExceptions'

/** A task of which the host reminds. */
export type DatedTask = Pick<
  Task,
  'id' | 'vaultId' | 'text' | 'completed' | 'start' | 'end' | 'rrule' | 'page' | 'recurrentId'
>
type TaskChange = Pick<ChangeRecord<DatedTask>, 'type' | 'key' | 'obj' | 'oldObj'>

const nameOf: NameOf = (element, id) => (element === 'inline-event' ? namePlaceholder(id, 'event') : undefined)

/** The tasks of a page that have a date and are still to be done, in the order of its text; none in the archive or a template. */
export function readDatedTasks(vaultId: string, page: Partial<StoredDocument> | null | undefined): DatedTask[] {
  const content = page?.archived || page?.template ? '' : (page?.content ?? '')
  const settled = readSettledOccurrences(vaultId, page ?? {})
  if (!content.includes('start=')) return settled
  const tasks = [...content.matchAll(taskElementPattern)].map(([, attributes = '', text = '']) => ({
    id: readAttribute(attributes, 'id') || crypto.randomUUID(),
    vaultId,
    page: page?.id,
    // A reminder shows the text as it is, with the names of events, which the host knows.
    text: plainWords(text, nameOf),
    completed: readAttribute(attributes, 'completed') === 'true',
    start: parseStoredDate(readAttribute(attributes, 'start')),
    end: parseStoredDate(readAttribute(attributes, 'end')),
    rrule: readAttribute(attributes, 'rrule') || null,
  }))
  return [...tasks.filter(({ text, start, completed }) => start && text && !completed), ...settled]
}

/** The page of a day knows which repeating tasks were done or cancelled on it: those must not remind then. */
function readSettledOccurrences(vaultId: string, page: Partial<StoredDocument>): DatedTask[] {
  const { completed, deleted } = readRecurringExceptions({ dailyDoc: page.dailyDoc, properties: page.properties })
  return [...completed, ...deleted]
    .map(taskId => `${taskId}__${page.dailyDoc}`)
    .map(id => ({ id, recurrentId: id, vaultId, page: page.id, text: '', completed: true }))
}

/** What a change of a page means for the reminders: first new tasks, then those that are gone, then changed ones. */
export function findTaskChanges(vaultId: string, { obj, oldObj, mods }: ChangeRecord<StoredDocument>): TaskChange[] {
  if (obj && oldObj && !['content', 'archived', 'template', 'properties'].some(field => field in (mods ?? {})))
    return []
  const tasks = byId(readDatedTasks(vaultId, obj))
  const oldTasks = byId(readDatedTasks(vaultId, oldObj))

  const created = [...tasks.values()].filter(({ id }) => !oldTasks.has(id))
  const deleted = [...oldTasks.values()].filter(({ id }) => !tasks.has(id))
  const updated = [...tasks.values()].filter(task => isOther(task, oldTasks.get(task.id)))
  return [
    ...created.map(task => ({ type: ChangeType.CREATE, key: task.id, obj: task })),
    ...deleted.map(task => ({ type: ChangeType.DELETE, key: task.id, obj: null, oldObj: task })),
    ...updated.map(task => ({ type: ChangeType.UPDATE, key: task.id, obj: task })),
  ]
}

function isOther(task: DatedTask, old: DatedTask | undefined): boolean {
  const state = ({ text, rrule, start, end }: DatedTask) =>
    JSON.stringify([text, rrule, extractDate(start)?.getTime(), extractDate(end)?.getTime()])
  return old !== undefined && state(task) !== state(old)
}

function byId(tasks: DatedTask[]): Map<string, DatedTask> {
  return new Map(tasks.map(task => [task.id, task]))
}
