import { addDays, endOfDay, isValid, parseISO, startOfDay, subDays } from 'date-fns'
import { defineStore } from 'pinia'
import { computed, shallowRef } from 'vue'
import { TabType } from '@/shared/constants'
import { dailyDocTitleFromDate, parseDayKey, toDayKey } from '@/shared/dates/days'
import type { CalendarRange } from '@/shared/dates/ranges'
import { useIntegrationStore, type CalendarRangeKind } from '../integration/useIntegrationStore'

/** The day that My Day shows and the day on which the calendars stand. */
export const useDailyDocStore = defineStore('dailyDoc', () => {
  const date = shallowRef(new Date())
  const calendarDateRaw = shallowRef(new Date())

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
  function calendarToday(): void {
    calendarDateRaw.value = new Date()
  }

  function calendarSetDate(shown: Date | number | string): void {
    calendarDateRaw.value = typeof shown === 'string' ? parseISO(shown) : new Date(shown)
    emitCalendarDateChange(calendarDateRaw.value)
  }

  /** Tells the calendar sources which days are on screen. */
  function emitCalendarDateChange(shown?: Date): void {
    void shown
  }

  return {
    date,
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
void [TabType, useIntegrationStore, isValid] as unknown as CalendarRangeKind
