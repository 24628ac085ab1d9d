import { TabType } from '@/shared/constants'
import { windowPlaces } from '@/ui/namedScreens'
import { addEntityComponents } from '@/shell/tabs/ComponentsRepository'
import { resolveComponent } from '@/ui/shownComponent'

const loadMyDay = () => import('./myDay/MyDayTab.vue')

/** What the window shows of days and dates. */
export function installCalendar(): void {
  addEntityComponents(TabType.MY_DAY, { tab: () => resolveComponent(loadMyDay) })
  windowPlaces.taskDatePicker = () => import('./dates/TaskDatePickerDropdown.vue')
  windowPlaces.pageDatePicker = () => import('./dates/PageDateDropdown.vue')
}
