import { TabType } from '@/shared/constants'
import { toMyDayKey } from '@/shared/dates/days'
import type { TabData } from '@/shared/records'

/**
 * The tab as it was left at that time. From the next day on My Day shows today: the day on which it was left would be
 * taken for that.
 */
export function asLeftAt<Left extends { type: TabType; data?: TabData }>(time: Date, tab: Left): Left {
  const isOfToday = toMyDayKey(time) === toMyDayKey(new Date())
  return isOfToday || tab.type !== TabType.MY_DAY ? tab : { ...tab, data: { ...tab.data, date: new Date() } }
}
