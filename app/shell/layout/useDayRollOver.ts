import { isSameDay } from 'date-fns'
import { onBeforeUnmount, onMounted } from 'vue'
import { useServices } from '@/services'
import { TabType } from '@/shared/constants'
import { ROLL_OVER_HOUR, toMyDayKey } from '@/shared/dates/days'
import { useDailyDocStore, useTabsStore } from '@/store'
import { useHostEvent } from './useHostEvent'

const TICK = 60_000
/** Milliseconds. Whoever has written so recently may be in the middle of a sentence. */
const PAUSE = 10 * TICK

/**
 * Moves My Day to the new day: at three in the morning, or when the window is back on a later one. While somebody writes
 * there it waits, or the rest of the sentence would stand on another page.
 */
export function useDayRollOver(): void {
  const { events, tabs } = useServices()
  const dailyDoc = useDailyDocStore()
  const store = useTabsStore()

  let previousTime = new Date()
  let shownDay = toMyDayKey(previousTime)
  let lastWritten = -Infinity
  let isDue = false
  let globalInterval: ReturnType<typeof setInterval> | undefined

  /** Without a tab, this is a phone, which shows its day in another way. */
  function noteInput(): void {
    const tab = store.activeTab
    if (!tab || tab.type === TabType.MY_DAY) lastWritten = Date.now()
  }

  function turnDay(turn: () => void): void {
    isDue = Date.now() - lastWritten < PAUSE
    if (!isDue) turn()
  }

  /** From midnight on another date is called "today". */
  function followDay(): void {
    if (!isSameDay(new Date(), dailyDoc.now)) dailyDoc.tellDay()
  }

  function handleGlobalInterval(): void {
    const now = new Date()
    // When clocks are changed, the hour before can be missing.
    const shouldRollOver = now.getHours() === ROLL_OVER_HOUR && previousTime.getHours() !== ROLL_OVER_HOUR
    if (shouldRollOver) turnDay(() => showToday(now))
    else if (isDue) turnDay(startNewDay)
    followDay()
    previousTime = now
  }

  function showToday(now: Date): void {
    for (const { id, type } of store.list) if (type === TabType.MY_DAY) tabs.updateTabData(id, { date: now })
    dailyDoc.set(now)
    shownDay = toMyDayKey(now)
  }

  function startNewDay(): void {
    const now = new Date()
    followDay()
    if (toMyDayKey(now) !== shownDay) showToday(now)
    dailyDoc.today()
    dailyDoc.calendarSetDate(dailyDoc.date)
    events.emit('new-day')
  }

  /** The timer rests while the computer sleeps, so it can miss its hour. */
  function wakeUp(): void {
    followDay()
    if (toMyDayKey(new Date()) !== shownDay) turnDay(startNewDay)
  }

  useHostEvent('new-day', () => turnDay(startNewDay))
  useHostEvent('system:resume', wakeUp)
  onBeforeUnmount(events.on('app:resume', wakeUp))
  onMounted(() => {
    globalInterval = setInterval(handleGlobalInterval, TICK)
    // A browser does not tell that the computer has slept. When the window gets the focus, that is checked.
    window.addEventListener('focus', wakeUp)
    window.addEventListener('input', noteInput, { capture: true })
  })
  onBeforeUnmount(() => {
    clearInterval(globalInterval)
    window.removeEventListener('focus', wakeUp)
    window.removeEventListener('input', noteInput, { capture: true })
  })
}
