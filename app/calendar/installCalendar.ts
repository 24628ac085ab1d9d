import { TabType } from '@/shared/constants'
import { namedModals, windowPlaces } from '@/ui/namedScreens'
import { addEntityComponents } from '@/shell/tabs/ComponentsRepository'
import { resolveComponent } from '@/ui/shownComponent'

const loadMyDay = () => import('./myDay/MyDayTab.vue')
const loadTimeline = () => import('./panel/MyDayPanel.vue')

/** What the window shows of days and dates. */
export function installCalendar(): void {
  addEntityComponents(TabType.MY_DAY, {
    tab: () => resolveComponent(loadMyDay),
    panel: () => resolveComponent(loadTimeline),
  })
  namedModals.EventModal = () => import('./events/EventModal.vue')
  namedModals.AddCalendarFromUrlModal = () => import('./sources/AddCalendarFromUrlModal.vue')
  namedModals.AppleCalendarPermissionsModal = () => import('./sources/AppleCalendarPermissionsModal.vue')
  windowPlaces.taskDatePicker = () => import('./dates/TaskDatePickerDropdown.vue')
  windowPlaces.pageDatePicker = () => import('./dates/PageDateDropdown.vue')
}
