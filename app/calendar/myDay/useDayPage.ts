import { startOfDay } from 'date-fns'
import { computed, watch, type ComputedRef } from 'vue'
import { parseDayKey, toDayKey } from '@/shared/dates'
import type { Document } from '@/shared/records'
import { useDocumentStore, useIntegrationStore } from '@/store'

/** The page of a day. Where there is none, an empty one is shown, which is stored with its first word. */
export function useDayPage(day: ComputedRef<Date>): ComputedRef<Document | null> {
  const documents = useDocumentStore()
  const dayKey = computed(() => toDayKey(day.value))
  const page = computed(() => documents.byDailyDoc(dayKey.value))

  watch(
    [() => (page.value ? null : dayKey.value), () => documents.isRead],
    ([missing]) => missing && void documents.openDay(missing),
    { immediate: true },
  )

  const { calendarRangeChange } = useIntegrationStore()
  watch(dayKey, shown => calendarRangeChange({ date: startOfDay(parseDayKey(shown)), calendarType: 'day' }), {
    immediate: true,
  })

  return page
}
