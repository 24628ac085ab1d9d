import { addDays, endOfDay, startOfDay } from 'date-fns'
import { sortedLastIndexBy } from 'lodash-es'
import { computed, inject, nextTick, onBeforeUnmount, onMounted, ref, shallowRef, watch, type Ref } from 'vue'
import { toDayKey, type CalendarRange } from '@/shared/dates'
import { TabInjectionKeys } from '@/shell/tabs/injectionKeys'
import { useDocumentStore, useIntegrationStore } from '@/store'
import { DAY_HEADER, usePanelItems, type MyDayPanelItem } from './usePanelItems'

/** The keys under which a My Day tab remembers how its timeline was scrolled. */
const timelineKeys = {
  start: 'my-day-timeline-start',
  end: 'my-day-timeline-end',
  offset: 'my-day-timeline-offset',
}
const NEAR_TOP = 88
/** Pixels that are drawn above and below what is seen, for fast scrolling and for the Tab key. */
const BEYOND = 300

/** A list of days that grows by a week at whichever end it is scrolled to, and comes back as it was left. */
export function useEndlessDays(list: Readonly<Ref<HTMLElement | null>>, selectedDay: Ref<Date>) {
  const getPosition = inject(TabInjectionKeys.GET_SCROLL_POSITION)!
  const setPosition = inject(TabInjectionKeys.SET_SCROLL_POSITION)!
  const { calendarRangeChange } = useIntegrationStore()

  const height = ref(window.innerHeight)
  // While pages are still being read, rows are missing, and the place where the list was left is on a later day.
  const isFilled = useDocumentStore().isRead
  const [start, end] = isFilled ? [getPosition(timelineKeys.start), getPosition(timelineKeys.end)] : []
  const rangeDate = shallowRef(
    start && end ? { start: new Date(start), end: new Date(end) } : around(selectedDay.value),
  )
  const items = usePanelItems(rangeDate)
  const currentY = ref(start && end ? (getPosition(timelineKeys.offset) ?? 0) : (headerOf(selectedDay.value)?.y ?? 0))
  const contentHeight = computed(() => (items.value.at(-1)?.y ?? 0) + (items.value.at(-1)?.height ?? 0))
  const drawn = computed(() =>
    items.value.slice(
      indexAt(items.value, currentY.value - BEYOND),
      indexAt(items.value, currentY.value + height.value + BEYOND) + 1,
    ),
  )
  let scrollDate: Date | null = null

  function around(date: Date): CalendarRange {
    const days = Math.ceil(height.value / DAY_HEADER.height) + 7
    return { start: startOfDay(addDays(date, -2)), end: endOfDay(addDays(date, days)) }
  }

  function headerOf(date: Date): MyDayPanelItem | undefined {
    const dayKey = toDayKey(date)
    return items.value.find(({ ref }) => ref === dayKey)
  }

  function scrollToDay(date: Date): void {
    scrollDate = date
    rangeDate.value = around(date)
  }

  /** The list has its new height only after it was drawn. */
  async function scrollTo(y: number): Promise<void> {
    currentY.value = y
    await nextTick()
    list.value?.scrollTo({ top: y })
  }

  function onScroll(): void {
    if (!list.value) return
    currentY.value = list.value.scrollTop
    const { start, end } = rangeDate.value
    if (currentY.value <= NEAR_TOP) extend({ start: startOfDay(addDays(start, -7)), end }, 'start')
    else if (contentHeight.value - currentY.value <= 2 * height.value) extend({ start, end: addDays(end, 7) }, 'end')
  }

  function extend(range: CalendarRange, side: keyof CalendarRange): void {
    rangeDate.value = range
    calendarRangeChange({ date: range[side], calendarType: 'week' })
  }

  // Whatever comes or goes above the rows in sight, such as a week or the events of a feed, those rows stay in place.
  watch(items, (rows, former) => {
    const wanted = scrollDate && headerOf(scrollDate)
    scrollDate = null
    if (wanted) return void scrollTo(wanted.y)

    const offset = list.value?.scrollTop ?? 0
    const top = former[indexAt(former, offset)]
    const anchor = rows.find(({ ref }) => ref === top?.ref) ?? (top && headerOf(top.date))
    const shift = anchor ? anchor.y - (former.find(({ ref }) => ref === anchor.ref)?.y ?? 0) : 0
    if (shift !== 0) void scrollTo(offset + shift)
  })

  watch(
    [rangeDate, currentY],
    ([range, offset]) => {
      setPosition(range.start.getTime(), timelineKeys.start)
      setPosition(range.end.getTime(), timelineKeys.end)
      setPosition(offset, timelineKeys.offset)
    },
    { immediate: true },
  )

  const observer = new ResizeObserver(() => (height.value = list.value?.clientHeight ?? 0))
  onMounted(() => {
    if (list.value) observer.observe(list.value)
    list.value?.scrollTo({ top: currentY.value })
  })
  onBeforeUnmount(() => observer.disconnect())

  return { items, drawn, currentY, height, contentHeight, headerOf, scrollToDay, onScroll }
}

/** The index of the row at this height. */
function indexAt(items: readonly { y: number }[], y: number): number {
  return Math.max(0, sortedLastIndexBy(items, { y }, item => item.y) - 1)
}
