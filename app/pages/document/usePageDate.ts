import { addMonths, isSameYear } from 'date-fns'
import { computed, shallowRef } from 'vue'
import { useServices } from '@/services'
import { extractDate, formatDateLabel } from '@/shared/dates'
import type { Document } from '@/shared/records'
import { useAppSettingsStore, useDailyDocStore } from '@/store'
import type { TrackingProperties } from '@/tracking'
import { windowPlaces } from '@/ui/namedScreens'

/** The button that tells the date of a page, and offers others at a press. */
export function usePageDate(page: () => Document | null, source: TrackingProperties['source'], onClose?: () => void) {
  const { dropdown } = useServices()
  const settings = useAppSettingsStore()
  const dailyDoc = useDailyDocStore()
  const isOpen = shallowRef(false)

  /**
   * The label always names the day, and never says "today" or "tomorrow". So it is made as if it were seen from another
   * month of the same year.
   */
  const label = computed(() => {
    const dated = page()
    const start = extractDate(dated?.start)
    if (!dated || !start) return ''
    const showYear = !isSameYear(start, dailyDoc.now)
    const base = addMonths(start, start.getMonth() < 6 ? 1 : -1)
    return formatDateLabel(dated, base, { ...settings.dateTimeOptions, showYear })
  })

  function open({ currentTarget }: MouseEvent): void {
    isOpen.value = true
    dropdown.show({
      component: windowPlaces.pageDatePicker,
      name: 'date-picker',
      parent: currentTarget as HTMLElement,
      animate: true,
      retainFocus: true,
      bind: { pageId: page()?.id, source },
      onClose: () => {
        isOpen.value = false
        onClose?.()
      },
    })
  }

  return { label, isOpen, open }
}
