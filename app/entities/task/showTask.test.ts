// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { toDayKey } from '@/shared/dates'
import { useVaultStore } from '@/store'
import { openTestWindow } from '@/store/testing/openTestWindow'

const page = { vaultId: 'home', title: '', createdAt: '', updatedAt: '' }
const taskOn = (id: string) =>
  `<ul><li><div data-type="taskItemContent" id="${id}" completed="false" start="date:1709510400000" rrule="FREQ=DAILY">${id}</div></li></ul>`

test.each([
  { task: 'pill__2024-03-07', place: 'todo', focus: 'pill' },
  // My Day shows what was typed in a day on its other days, too. Their texts have no place for the caret.
  { task: 'water__2024-03-07', place: '2024-03-07', focus: null },
  { task: 'water__2024-03-04', place: '2024-03-04', focus: 'water' },
  { task: 'water', place: '2024-03-04', focus: 'water' },
])('on the desktop $task leads to $place', async ({ task, place, focus }) => {
  const { services, database } = openTestWindow()
  database.put('', 'vaults', { id: 'home', name: 'Home', type: 'local' })
  database.put('home', 'documents', { ...page, id: 'todo', content: taskOn('pill') })
  database.put('home', 'documents', { ...page, id: 'day', dailyDoc: '2024-03-04', content: taskOn('water') })
  await useVaultStore().initialize()
  await vi.waitFor(() => expect(services.entities.task.byId(task)).not.toBeNull())

  await services.entities.task.showInContextDesktop(services.entities.task.byId(task)!)
  const { type, entityId, data } = services.tabs.activeTab()!
  expect([type === 'document' ? entityId : toDayKey(data.date as Date), data.focus]).toEqual([place, focus])
})
