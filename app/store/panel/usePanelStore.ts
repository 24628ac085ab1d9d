/*
 * Keeps what the side panel shows: whether it is open, its tab, the calendar's range and the
 * collapsed sections. Opening and closing also switch the panel's shortcut namespace, and a new
 * calendar range is passed on to the integration store; the other actions only change refs. The
 * persistence plugin saves this state and lays it over the initial values at the next start.
 */
import { defineStore } from 'pinia'
import { ref } from 'vue'
import { useServices } from '@/services'
import { useDailyDocStore } from '../dailyDoc/useDailyDocStore'
import { useIntegrationStore, type CalendarRangeKind } from '../integration/useIntegrationStore'

export type PanelTab = 'apps' | 'integrations' | 'xray'
const SHORTCUTS = 'app-panel'

/** The panel beside the tabs. Kept on the device. */
export const usePanelStore = defineStore('panel', () => {
  const services = useServices()

  const isOpen = ref(services.config.platform !== 'mobile')
  const panelTab = ref<PanelTab>('apps')
  const calendarType = ref<CalendarRangeKind>('day')
  const calendarAllDayExpanded = ref(false)
  /** By section. */
  const collapsed = ref<Record<string, boolean>>({ no_page: false })
  /** Whether the timeline of My Day shows the hours of its day. */
  const showsHours = ref(false)

  function open(): void {
    services.shortcutsManager.enableNamespace(SHORTCUTS)
    isOpen.value = true
  }
  function close(): void {
    services.shortcutsManager.disableNamespace(SHORTCUTS)
    isOpen.value = false
  }
  /** Leaves the panel's shortcuts as they are. */
  function toggle(): void {
    isOpen.value = !isOpen.value
  }

  function setPanelTab(tab: PanelTab): void {
    panelTab.value = tab
  }
  function setCalendarType(type: CalendarRangeKind): void {
    // Not awaited, so the panel changes its range at once and does not wait for the integration
    // store. The day comes from the daily doc store at the time of the call.
    void useIntegrationStore().calendarRangeChange({ date: useDailyDocStore().calendarDate, calendarType: type })
    calendarType.value = type
  }
  function calendarAllDayExpandedToggle(): void {
    calendarAllDayExpanded.value = !calendarAllDayExpanded.value
  }
  function collapse({ id, value }: { id: string; value: boolean }): void {
    // Sections without an entry read as undefined, so they count as not collapsed.
    collapsed.value[id] = value
  }

  return {
    isOpen,
    panelTab,
    calendarType,
    calendarAllDayExpanded,
    collapsed,
    showsHours,
    open,
    close,
    toggle,
    setPanelTab,
    setCalendarType,
    calendarAllDayExpandedToggle,
    collapse,
  }
})
