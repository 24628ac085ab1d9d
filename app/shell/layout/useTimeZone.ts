import { onBeforeUnmount, onMounted } from 'vue'
import { useServices } from '@/services'
import { TabType } from '@/shared/constants'
import { midnightOfDayIn } from '@/shared/dates/recurrence/dayNumbers'
import { readTimeZone } from '@/shared/dates/timeZones'
import {
  useDailyDocStore,
  useDocumentStore,
  useEventStore,
  useIntegrationDataStore,
  useTabsStore,
  useTasksStore,
} from '@/store'

const TICK = 10_000

/**
 * For people who travel with the window open. What was planned for a day stays on that day. Browsers do not tell that
 * the time zone has changed.
 */
export function useTimeZone(): void {
  const { tabs, utils } = useServices()
  let timeZone = readTimeZone()
  let timer: ReturnType<typeof setInterval> | undefined

  function follow(): void {
    const former = timeZone
    timeZone = readTimeZone()
    if (timeZone === former) return
    for (const store of [useTasksStore(), useDocumentStore(), useEventStore(), useIntegrationDataStore()]) {
      store.followTimeZone(former)
    }
    const dailyDoc = useDailyDocStore()
    dailyDoc.tellDay()
    dailyDoc.set(midnightOfDayIn(former, dailyDoc.date))
    for (const { id, type, data } of useTabsStore().list) {
      const { date } = data
      if (type === TabType.MY_DAY && date instanceof Date) {
        tabs.updateTabData(id, { date: midnightOfDayIn(former, date) })
      }
    }
    utils.refreshCalendarData()
  }

  onMounted(() => {
    timer = setInterval(follow, TICK)
    window.addEventListener('focus', follow)
  })
  onBeforeUnmount(() => {
    clearInterval(timer)
    window.removeEventListener('focus', follow)
  })
}
