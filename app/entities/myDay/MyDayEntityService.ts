import type { AppServices } from '@/services'
import { TabType } from '@/shared/constants'
import type { TabData } from '@/shared/records'

type OpenTabOptions = Parameters<AppServices['tabs']['openTab']>[2]

export class MyDayEntityService {
  constructor(private readonly context: AppServices) {}

  /**
   * Leads to today, or to the day that is named, also if My Day shows another one. With the event of a click, its keys
   * decide whether a new tab or a split opens.
   */
  open({ event, data }: { event?: MouseEvent; data?: TabData } = {}, options?: OpenTabOptions): Promise<void> {
    const { tabs } = this.context
    const tab = tabs.createNewTabObject(TabType.MY_DAY, TabType.MY_DAY, { date: new Date(), ...data })
    return event ? tabs.openTabWithEvent(tab, event) : tabs.openTab(tab, null, options)
  }
}
