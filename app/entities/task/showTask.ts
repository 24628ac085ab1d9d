import type { AppServices } from '@/services'
import { TabType } from '@/shared/constants'
import { parseDayKey } from '@/shared/dates'
import type { Document, Task } from '@/shared/records'
import { useDailyDocStore, useDocumentStore } from '@/store'

type TaskPage = Document | { dailyDoc: string }

/** Where a task is written; an occurrence belongs to the page of its day. */
export function findTaskPage(task: Task): TaskPage | null {
  const [parentId, day] = (task.recurrentId ?? '').split('__')
  if (day) return { dailyDoc: day }

  const documents = useDocumentStore()
  const taskId = parentId || task.id
  const [dailyPage] = documents.dailyDocsByTaskId(taskId)
  const pageId = dailyPage?.id ?? documents.taskMap.get(taskId)
  return pageId ? documents.byId(pageId) : null
}

export async function showTaskOnDesktop(services: AppServices, task: Task): Promise<void> {
  const page = findTaskPage(task)
  if (!page) return
  const { dropdown, entities, tabs, tracking } = services
  dropdown.hideAll()

  if (page.dailyDoc) {
    const activeTab = tabs.activeTab()
    const panelOpen = activeTab?.type === TabType.MY_DAY && Boolean(activeTab.data.panelOpen)
    tracking.trackEventV2('My Day', { source: 'Focus Task', action: 'Open' })
    await entities.myDay.open({ data: { date: parseDayKey(page.dailyDoc), focus: task.id, panelOpen } })
    return
  }
  await tabs.openTab(tabs.createNewTabObject((page as Document).id, TabType.DOCUMENT, { focus: task.id }))
}

const FOCUS_DELAY = 200

export async function showTaskOnMobile(services: AppServices, task: Task): Promise<void> {
  const page = findTaskPage(task)
  if (!page) return
  const { events, pane, router, utils } = services
  await pane.hideAll()

  if (page.dailyDoc) {
    await router.push('/')
    useDailyDocStore().setFromString(page.dailyDoc)
    setTimeout(() => events.emit(`focus-task:${task.id}`), FOCUS_DELAY)
    return
  }
  await utils.navigation.openPageOnMobile((page as Document).id, { focus: task.id })
}
