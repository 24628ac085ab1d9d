import type { AppServices } from '@/services'
import { TabType } from '@/shared/constants'
import { parseDayKey } from '@/shared/dates'
import { dateFromRecurringInstanceId } from '@/shared/dates/recurrence'
import type { Document, Task } from '@/shared/records'
import { useDailyDocStore, useDocumentStore, useMobileStore } from '@/store'
import { parentIdOf } from '@/store/tasks/TaskTables'

/** Where a task is written. A single day of a repeating task is written nowhere: it leads to that task. */
export function findTaskPage(task: Task): Document | null {
  const documents = useDocumentStore()
  const id = parentIdOf(task.id)
  return documents.dailyDocsByTaskId(id)[0] ?? documents.byId(documents.taskMap.get(id) ?? '')
}

export async function showTaskOnDesktop(services: AppServices, task: Task): Promise<void> {
  const page = findTaskPage(task)
  if (!page) return
  const { dropdown, entities, tabs, tracking } = services
  const focus = parentIdOf(task.id)
  dropdown.hideAll()

  if (page.dailyDoc) {
    const activeTab = tabs.activeTab()
    const panelOpen = activeTab?.type === TabType.MY_DAY && Boolean(activeTab.data.panelOpen)
    tracking.trackEventV2('My Day', { source: 'Focus Task', action: 'Open' })
    // My Day shows a repeating task on each of its days. In the text where it was typed, the next letters would change it.
    const date = dateFromRecurringInstanceId(task.id) ?? parseDayKey(page.dailyDoc)
    await entities.myDay.open({ data: { date, focus, panelOpen } })
    return
  }
  await tabs.openTab(tabs.createNewTabObject(page.id, TabType.DOCUMENT, { focus }))
}

export async function showTaskOnMobile(services: AppServices, task: Task): Promise<void> {
  const page = findTaskPage(task)
  if (!page) return
  const { pane, router, utils } = services
  const place = parentIdOf(task.id)
  await pane.hideAll()

  if (!page.dailyDoc) return utils.navigation.openPageOnMobile(page.id, place)
  useMobileStore().setGoal({ pageId: page.id, place })
  useDailyDocStore().setFromString(page.dailyDoc)
  await router.push('/')
}
