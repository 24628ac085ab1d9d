import { TabType } from '@/shared/constants'
import { windowPlaces } from '@/shell/places'
import { addEntityComponents } from '@/shell/tabs/ComponentsRepository'
import MyDayTab from './myDay/MyDayTab.vue'

/** What the window shows of days and dates. My Day is the first thing that is seen, so its code is there at once. */
export function installCalendar(): void {
  addEntityComponents(TabType.MY_DAY, { tab: () => MyDayTab })
  windowPlaces.taskDatePicker = () => import('./dates/TaskDatePickerDropdown.vue')
  windowPlaces.pageDatePicker = () => import('./dates/PageDateDropdown.vue')
}
