import type { AppServices } from '@/services'
import { TabType } from '@/shared/constants'
import { toDayKey } from '@/shared/dates'
import type { TabData } from '@/shared/records'
import { useDocumentStore } from '@/store'

type OpenTabOptions = Parameters<AppServices['tabs']['openTab']>[2]

export class MyDayEntityService {
  constructor(private readonly context: AppServices) {}

  /**
   * Leads to today, or to the day that is named, also if My Day shows another one. With the event of a click, its keys
   * decide whether a new tab or a split opens.
   */
  open({ event, data }: { event?: MouseEvent; data?: TabData } = {}, options?: OpenTabOptions): Promise<void> {
    const { tabs } = this.context
    const shown: TabData = { date: new Date(), ...data }
    if (isOnOtherPage(shown)) shown.focus = null
    const tab = tabs.createNewTabObject(TabType.MY_DAY, TabType.MY_DAY, shown)
    return event ? tabs.openTabWithEvent(tab, event) : tabs.openTab(tab, null, options)
  }
}

/**
 * A repeating task is shown above the texts of all its days, but stands in one page. On other days no caret can be led to
 * it, and the first words still need a line of their own.
 */
function isOnOtherPage({ date, focus }: TabData): boolean {
  const { byId, taskMap } = useDocumentStore()
  const page = byId(taskMap.get(focus as string) ?? '')
  return page !== null && page.dailyDoc !== toDayKey(date as Date)
}
