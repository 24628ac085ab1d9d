// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { extractDate } from '@/shared/dates/dateObjects'
import { toDayKey } from '@/shared/dates/days'
import { templateOfDay } from '@/shared/pageHtml/templateDates'
import type { StoredDocument, Task } from '@/shared/records'
import { readRecurringExceptions } from '@/shared/recurringExceptions'
import { useDocumentStore, useTasksStore, useVaultStore } from '@/store'
import { openTestWindow } from '../testing/openTestWindow'

const march = (day: number, hours = 0, minutes = 0) => new Date(2024, 2, day, hours, minutes)
const allDay = (day: number) => ({ date: march(day) })
const timed = (day: number, hours: number) => ({ dateTime: march(day, hours) })

async function openVault(...tasks: (Partial<Task> & { id: string })[]) {
  const testWindow = openTestWindow()
  testWindow.database.put('', 'vaults', { id: 'home', name: 'Home', type: 'local' })
  await useVaultStore().initialize()
  const store = useTasksStore()
  store.mutations.batchUpdate(tasks.map(task => ({ text: task.id, completed: false, ...task })))
  return { ...testWindow, tasks: store }
}
const storedPage = (id: string, content: string) => ({
  id,
  vaultId: 'home',
  title: id,
  content,
  updatedAt: '',
  createdAt: '',
})
const dailyTask = (id: string) =>
  `<ul><li><div data-type="taskItemContent" id="${id}" completed="false" start="date:${march(4).getTime()}" rrule="RRULE:FREQ=DAILY">${id}</div></li></ul>`
const taskOf = (id: string, text: string, day: number) =>
  `<li><div data-type="taskItemContent" id="${id}" completed="false" start="date:${march(day, 10).getTime()}">${text}</div></li>`
const ids = (tasks: readonly { id: string }[]) => tasks.map(task => task.id)

test('a day shows what is due on it, and what is over waits in the review', async () => {
  const { tasks } = await openVault(
    { id: 'all-day', start: allDay(5), end: allDay(6) },
    { id: 'over-midnight', start: timed(5, 22), end: timed(6, 1) },
    { id: 'over-two-nights', start: timed(5, 22), end: timed(7, 1) },
    { id: 'until-midnight', start: timed(5, 21), end: timed(6, 0) },
    { id: 'done', start: timed(5, 9), completed: true },
    { id: 'undated' },
    { id: 'misspelt', start: allDay(8), rrule: 'every friday' },
  )
  expect(ids(tasks.agenda(march(8)))).toEqual(['misspelt'])
  expect(ids(tasks.agenda(march(5)))).toEqual(['over-midnight', 'until-midnight', 'done', 'all-day'])
  expect([march(6), march(7)].map(day => ids(tasks.agenda(day)))).toEqual([[], ['over-two-nights']])
  expect(ids(tasks.review(march(6, 12)))).toEqual(['until-midnight', 'all-day'])
  expect(ids(tasks.review(march(7)))).toEqual(['over-midnight', 'until-midnight', 'all-day'])

  const items = tasks.calendarTaskList({ start: march(5), end: march(5, 23, 59) })
  expect(items.map(({ id, timed: isTimed, endTime }) => [id, isTimed, endTime.getDate()])).toEqual([
    ['all-day', false, 5],
    ['over-midnight', false, 6],
    ['over-two-nights', false, 7],
    ['until-midnight', false, 6],
    ['done', true, 5],
  ])
})

test('of a repeating task only the last missed day is overdue, and none after it was finished', async () => {
  const weekly = { id: 'weekly', start: allDay(4), rrule: 'RRULE:FREQ=WEEKLY' }
  const { tasks } = await openVault(weekly)
  expect(ids(tasks.review(march(11)))).toEqual([])
  expect(ids(tasks.review(march(12)))).toEqual(['weekly__2024-03-11'])
  expect(ids(tasks.agenda(march(11)))).toEqual(['weekly__2024-03-11'])
  expect(tasks.byId('weekly__2024-03-12')?.id).toBe('weekly__2024-03-18')

  await tasks.delete('weekly__2024-03-11')
  expect(ids(tasks.agenda(march(11)))).toEqual([])
  expect(ids(tasks.review(march(12)))).toEqual([])
  expect(ids(tasks.recurringInstancesRange({ start: march(5), end: march(17) }))).toEqual([
    'weekly__2024-03-04',
    'weekly__2024-03-18',
  ])

  await tasks.update({ id: 'weekly__2024-03-18', completed: true })
  tasks.mutations.update({ id: 'weekly', completed: true })
  expect([march(18), march(25)].map(day => ids(tasks.agenda(day)))).toEqual([['weekly__2024-03-18'], []])

  tasks.mutations.update({ id: 'weekly', completed: false, rrule: null })
  expect(ids(tasks.review(march(12)))).toEqual(['weekly'])
})

test('a repeating task that moves is due on its new weekday, and stays where it was done', async () => {
  const { tasks, services } = await openVault({ id: 'weekly', start: allDay(4), rrule: 'RRULE:FREQ=WEEKLY;BYDAY=MO' })
  await tasks.update({ ...tasks.byId('weekly__2024-03-04')!, completed: true })
  await services.entities.task.moveToDate(tasks.byId('weekly__2024-03-11'), march(12))
  expect([4, 11, 12, 18, 19].map(day => ids(tasks.agenda(march(day))))).toEqual([
    ['weekly__2024-03-04'],
    [],
    ['weekly__2024-03-12'],
    [],
    ['weekly__2024-03-19'],
  ])
})

test('a ticked and a cancelled day of a repeating task are still so after a restart', async () => {
  const { database, tasks, services } = await openVault()
  database.put('home', 'documents', storedPage('plan', dailyTask('water') + dailyTask('read')))
  await useVaultStore().reloadData('home')

  await services.entities.task.onCompletedToggle(tasks.byId('water__2024-03-05')!, false)
  await tasks.delete(['water__2024-03-06', 'read__2024-03-06'])
  await useDocumentStore().flush()

  // The pages of the days are read before the one that holds the tasks.
  database.pageSize = 1
  openTestWindow(database)
  await useVaultStore().initialize()
  await vi.waitUntil(() => useDocumentStore().isLoaded)
  expect(useTasksStore().byId('water__2024-03-05')?.completed).toBe(true)
  expect(ids(useTasksStore().agenda(march(6)))).toEqual([])
  expect(ids(useTasksStore().agenda(march(7)))).toEqual(['water__2024-03-07', 'read__2024-03-07'])
})

test('a task that was done once comes again when it is to repeat', async () => {
  const { tasks, services } = await openVault({ id: 'water', start: allDay(4), end: allDay(5), completed: true })
  await services.entities.task.setRecurrence(tasks.byId('water')!, 'RRULE:FREQ=DAILY')
  expect(ids(tasks.agenda(march(5)))).toEqual(['water__2024-03-05'])
})

test.each(['here', 'elsewhere'])(
  'a page that is archived %s takes its tasks along, and brings them back with their ticks',
  async where => {
    const { database, tasks, services } = await openVault()
    database.put('home', 'documents', storedPage('plan', dailyTask('water') + dailyTask('read')))
    await useVaultStore().reloadData('home')
    const documents = useDocumentStore()
    await documents.whenRead()
    const archive = async (archived: boolean) => {
      if (where === 'here') await documents.update({ id: 'plan', archived })
      else documents.indexedDBUpdate({ ...documents.byId('plan'), archived } as StoredDocument)
    }
    await services.entities.task.onCompletedToggle(tasks.byId('water__2024-03-05')!, where === 'here')

    await archive(true)
    expect([...tasks.agenda(march(5)), ...tasks.review(march(6)), ...tasks.list]).toEqual([])
    await archive(false)
    expect(tasks.agenda(march(5)).map(({ id, completed }) => [id, completed])).toEqual([
      ['water__2024-03-05', true],
      ['read__2024-03-05', false],
    ])
    await documents.flush()
  },
)

test('whoever takes "No repeat" back finds the ticked days again', async () => {
  const { database, tasks, services } = await openVault()
  database.put('home', 'documents', storedPage('plan', dailyTask('water')))
  await useVaultStore().reloadData('home')
  const documents = useDocumentStore()
  await services.entities.task.onCompletedToggle(tasks.byId('water__2024-03-05')!, false)

  await services.entities.task.setRecurrence(tasks.byId('water')!, null)
  expect(readRecurringExceptions(documents.byDailyDoc('2024-03-05')!).completed).toEqual([])
  await documents.update({ id: 'plan', content: dailyTask('water') })
  await documents.flush()
  expect(tasks.byId('water__2024-03-05')?.completed).toBe(true)
  expect(readRecurringExceptions(documents.byDailyDoc('2024-03-05')!).completed).toEqual(['water'])
})

test('a repeating task that is cut here and put there later keeps its ticked days', async () => {
  const { database, tasks, services } = await openVault()
  database.put('home', 'documents', storedPage('here', dailyTask('water')), storedPage('there', '<p></p>'))
  await useVaultStore().reloadData('home')
  const documents = useDocumentStore()
  await services.entities.task.onCompletedToggle(tasks.byId('water__2024-03-05')!, false)

  for (const change of [
    { id: 'here', content: '<p></p>' },
    { id: 'there', content: dailyTask('water') },
  ]) {
    void documents.update(change)
    await documents.flush()
  }
  expect(tasks.byId('water__2024-03-05')?.completed).toBe(true)

  const dayPage = documents.byDailyDoc('2024-03-05')!
  documents.indexedDBUpdate({ ...dayPage, properties: null } as StoredDocument)
  expect(tasks.byId('water__2024-03-05')?.completed).toBe(false)
})

test('what the template gave to a day is over once it comes again, whatever the template says later', async () => {
  const { tasks } = await openVault()
  const documents = useDocumentStore()
  const bins = taskOf('bins', 'Bins', 4).replace('>Bins', ' rrule="RRULE:FREQ=WEEKLY">Bins')
  const template = (...texts: string[]) => `<ul>${texts.map(text => taskOf(text, text, 4)).join('')}${bins}</ul>`
  const daily = template('Water', 'Pills', 'Fish')
  // Forty days. On Sundays another program wrote the page, on the last two there is a task by hand.
  const lived = Array.from({ length: 40 }, (_, index) => {
    const dailyDoc = toDayKey(march(4 + index))
    const begun = index % 7 === 6 ? '' : templateOfDay(daily, dailyDoc)
    const byHand = index < 38 ? '' : taskOf(`invoice ${index}`, 'Invoice', 4 + index)
    const content = index % 3 ? begun : begun.replace(/"false"([^>]*>Pills)/, '"true"$1')
    return { ...storedPage(dailyDoc, `<p>Day</p>${content}<ul>${byHand}</ul>`), dailyDoc }
  })
  documents.indexedDBUpdate([...lived, storedPage('Acme', taskOf('acme', 'Pills', 30))])

  const overdueWith = async (content: string, myDayTemplateId: string | null = 'template', archived = false) => {
    documents.indexedDBUpdate({ ...storedPage('template', content), template: true, archived })
    await useVaultStore().update({ id: 'home', preferences: { myDayTemplateId } })
    return tasks.review(march(44)).map(({ text, start }) => `${text} ${extractDate(start)!.getDate()}`)
  }
  const always = ['Invoice 12', 'Invoice 11', 'Bins 8', 'Pills 30']
  const withLast = (...last: string[]) => [...last, ...always]
  expect(await overdueWith(daily)).toEqual(always)
  expect(await overdueWith(template('Water all', 'Pills', 'Fish'))).toEqual(withLast('Water 12'))
  expect(await overdueWith(template('Run'))).toEqual(withLast('Water 12', 'Fish 12'))
  expect(await overdueWith(daily, null)).toEqual(withLast('Water 12', 'Fish 12'))
  expect(await overdueWith(daily, 'template', true)).toEqual(withLast('Water 12', 'Fish 12'))
  expect(await overdueWith(daily)).toEqual(always)
})

test('a task that left its page does not come back with a late change', async () => {
  const { tasks, services } = await openVault()
  await services.entities.task.moveToDate({ id: 'gone', text: 'gone', completed: false }, march(5))
  expect(tasks.byId('gone')).toBeNull()
})

test('ticks from lists are applied together, the last one of a task counting', async () => {
  const { tasks } = await openVault({ id: 'a' }, { id: 'b' })
  vi.useFakeTimers()
  tasks.queueStatus({ id: 'a', status: true })
  vi.advanceTimersByTime(1000)
  tasks.queueStatus({ id: 'a', status: false })
  tasks.queueStatus({ id: 'b', status: true })
  vi.advanceTimersByTime(1499)
  const waiting = tasks.byId('b')!
  expect([waiting.completed, tasks.isTicked(waiting)]).toEqual([false, true])
  vi.advanceTimersByTime(1)
  expect([tasks.byId('a')?.completed, tasks.byId('b')?.completed]).toEqual([false, true])
  vi.useRealTimers()
})
