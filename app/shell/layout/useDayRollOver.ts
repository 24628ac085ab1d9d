import { isSameDay } from 'date-fns'
import { onBeforeUnmount, onMounted } from 'vue'
import { useServices } from '@/services'
import { TabType } from '@/shared/constants'
import { ROLL_OVER_HOUR, toDayKey, toMyDayKey } from '@/shared/dates/days'
import { useDailyDocStore, useTabsStore } from '@/store'
import { isComposed, writes } from '@/ui/focus/fields'
import { holdFirst, typeAhead } from '@/ui/focus/heldKeys'
import { isTextWritten } from '@/ui/focus/writing'
import { dayOf } from '../tabs/tabTitle'
import { useHostEvent } from './useHostEvent'

const TICK = 60_000
/** Milliseconds. Whoever has written so recently may be in the middle of a sentence. */
const PAUSE = 10 * TICK

/**
 * Moves My Day to the new day: at three in the morning, or when the window is back on a later one. While somebody writes
 * there it waits, or the rest of the sentence would stand on another page.
 */
export function useDayRollOver(): void {
  const { events, tabs, utils } = useServices()
  const dailyDoc = useDailyDocStore()
  const store = useTabsStore()

  let previousTime = new Date()
  let shownDay = toMyDayKey(previousTime)
  let lastWritten = -Infinity
  let lastPressed = -Infinity
  let isDue = false
  let globalInterval: ReturnType<typeof setInterval> | undefined

  /** Without a tab, this is a phone, which shows its day in another way. */
  function noteInput(): void {
    const tab = store.activeTab
    if (!tab || tab.type === TabType.MY_DAY) lastWritten = Date.now()
  }

  function notePress({ target }: PointerEvent): void {
    if ((target as Element).closest('[role="tabpanel"]')) lastPressed = Date.now()
  }

  /** Not if it lies ahead: the clock was set back since. */
  const isRecent = (time: number) => Math.abs(Date.now() - time) < PAUSE

  function turnDay(turn: () => void): void {
    isDue = isRecent(lastWritten)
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

  /**
   * With the lid open again, some write before anybody has told of the new day. Whoever has clicked on the page, or
   * turned to another day, writes there.
   */
  function askForDay(key: KeyboardEvent): void {
    // What an input method composes can't be held back, and stays where it begins, too.
    if (toMyDayKey(new Date()) === shownDay || !writes(key) || isComposed(key)) return
    const tab = store.activeTab
    const isDayBefore = tab?.type === TabType.MY_DAY && toDayKey(dayOf(tab)) === shownDay
    const isForText = isTextWritten.value || document.activeElement === document.body
    if (!isDayBefore || !isForText || isRecent(lastPressed)) return
    turnDay(() => {
      void typeAhead(() => Promise.resolve(startNewDay()))
      holdFirst(key)
    })
  }

  useHostEvent('new-day', () => turnDay(startNewDay))
  useHostEvent('system:resume', wakeUp)
  onBeforeUnmount(events.on('app:resume', wakeUp))
  onMounted(() => {
    globalInterval = setInterval(handleGlobalInterval, TICK)
    // A browser does not tell that the computer has slept. When the window gets the focus, that is checked.
    window.addEventListener('focus', wakeUp)
    // A phone closes its keyboard with the page, and the letter would be lost.
    if (!utils.isMobile) window.addEventListener('keydown', askForDay, { capture: true })
    window.addEventListener('pointerdown', notePress, { capture: true })
    window.addEventListener('input', noteInput, { capture: true })
  })
  onBeforeUnmount(() => {
    clearInterval(globalInterval)
    window.removeEventListener('focus', wakeUp)
    window.removeEventListener('keydown', askForDay, { capture: true })
    window.removeEventListener('pointerdown', notePress, { capture: true })
    window.removeEventListener('input', noteInput, { capture: true })
  })
}
