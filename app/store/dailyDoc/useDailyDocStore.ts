import { addDays, endOfDay, parseISO, startOfDay, subDays } from 'date-fns'
import { defineStore } from 'pinia'
import { computed, shallowRef } from 'vue'
import { useServices } from '@/services'
import { TabType } from '@/shared/constants'
import { dailyDocTitleFromDate, parseDayKey, toDayKey } from '@/shared/dates/days'
import type { CalendarRange } from '@/shared/dates/ranges'
import { useIntegrationStore, type CalendarRangeKind } from '../integration/useIntegrationStore'
import { useTabsStore } from '../tabs/useTabsStore'

/** The day that My Day shows and the day on which the calendars stand. */
export const useDailyDocStore = defineStore('dailyDoc', () => {
  const services = useServices()
  const date = shallowRef(new Date())
  const calendarDateRaw = shallowRef(new Date())
  const now = shallowRef(new Date())

  function today(): void {
    date.value = new Date()
  }
  function next(): void {
    date.value = addDays(date.value, 1)
  }
  function previous(): void {
    date.value = subDays(date.value, 1)
  }
  function set(shown: Date): void {
    date.value = shown
  }
  function setFromString(dayKey: string): void {
    date.value = parseDayKey(dayKey)
  }
  function tellDay(): void {
    now.value = new Date()
  }
  function calendarToday(): void {
    calendarDateRaw.value = new Date()
  }

  function calendarSetDate(shown: Date | number | string): void {
    calendarDateRaw.value = typeof shown === 'string' ? parseISO(shown) : new Date(shown)
    emitCalendarDateChange(calendarDateRaw.value)
  }

  /** Tells the calendar sources which days are on screen: those of every My Day tab, and the given one. */
  function emitCalendarDateChange(shown?: Date): void {
    if (services.config.platform === 'mobile') return
    const { calendarRangeChange } = useIntegrationStore()
    for (const { type, data } of useTabsStore().list) {
      if (type !== TabType.MY_DAY) continue
      const { calendarDate = new Date(), calendarType = 'month' } = data as {
        calendarDate?: Date | string
        calendarType?: CalendarRangeKind
      }
      calendarRangeChange({ date: startOfDay(calendarDate), calendarType })
    }
    if (shown) calendarRangeChange({ date: startOfDay(shown), calendarType: 'day' })
  }

  return {
    date,
    /**
     * The time by which a date is called "today" or "tomorrow". It changes when another day begins, so that these words
     * are written anew.
     */
    now: computed((): Date => now.value),
    tellDay,
    /** The day key of My Day's page. */
    get: computed((): string => toDayKey(date.value)),
    title: computed((): string => dailyDocTitleFromDate(date.value)),
    range: computed((): CalendarRange => ({ start: startOfDay(date.value), end: endOfDay(date.value) })),
    calendarDate: computed((): Date => startOfDay(calendarDateRaw.value)),
    calendarDateRaw,
    today,
    next,
    previous,
    set,
    setFromString,
    calendarToday,
    calendarSetDate,
    emitCalendarDateChange,
  }
})
