// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { toDayKey } from '@/shared/dates'
import { findTasks } from '@/shared/pageHtml/findInPage'
import { templateOfDay } from '@/shared/pageHtml/templateDates'
import { useVaultStore } from '@/store'
import type { HostEvents } from '../../../bridge/HostEvents'
import { openTestWindow } from '../testing/openTestWindow'
import { registerDesktopHandlers } from './desktopHandlers'

const written = `dateTime:${new Date(2024, 2, 4, 9).getTime()}`
const taskOn = (id: string, rrule: string) =>
  `<ul><li><div data-type="taskItemContent" id="${id}" completed="false" start="${written}" rrule="${rrule}">${id}</div></li></ul>`
const [pills] = findTasks(templateOfDay(taskOn('pills', ''), '2024-03-07'))

test.each([
  { occurrenceId: 'water__2024-03-07', shown: ['2024-03-07', null] },
  { occurrenceId: 'once', shown: ['2024-03-04', 'once'] },
  // Nobody has written in that day yet.
  { occurrenceId: pills!.id, shown: ['2024-03-07', pills!.id] },
  // It has stopped repeating since.
  { occurrenceId: 'once__2024-03-07', shown: ['2024-03-04', 'once'] },
])('a click on the reminder of $occurrenceId opens the day on which it is to be done', async row => {
  const { services, database } = openTestWindow()
  const page = { id: 'day', vaultId: 'home', title: '', dailyDoc: '2024-03-04', createdAt: '', updatedAt: '' }
  const preferences = { myDayTemplateId: 'template' }
  database.put('', 'vaults', { id: 'home', name: 'Home', type: 'local', preferences })
  database.put('home', 'documents', { ...page, content: taskOn('water', 'FREQ=DAILY') + taskOn('once', '') })
  database.put('home', 'documents', {
    ...page,
    id: 'template',
    dailyDoc: null,
    template: true,
    content: taskOn('pills', ''),
  })
  await useVaultStore().initialize()
  const on = vi.fn<(event: keyof HostEvents, listener: (...target: HostEvents['open-task']) => void) => void>()
  const host = { on, focusState: () => true, isWindowMaximized: () => true }
  vi.stubGlobal('hostBridge', host)
  registerDesktopHandlers(services)
  vi.unstubAllGlobals()

  const [, openTask] = on.mock.calls.find(([event]) => event === 'open-task')!
  const { occurrenceId } = row
  const start = new Date(2024, 2, 7, 9).getTime()
  openTask({ id: occurrenceId.split('__')[0]!, occurrenceId, vaultId: 'home', start })
  await vi.waitFor(() => {
    const { date, focus } = services.tabs.activeTab()!.data as { date: Date; focus: string }
    expect([toDayKey(date), focus]).toEqual(row.shown)
  })
})
