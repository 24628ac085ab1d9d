import { InterfaceCalendar, InterfaceSettingCog, InterfaceSettingSliderVertical, InterfaceUserCircle } from '@/ui/icons'
import MobileMyAccountSettings from './MobileMyAccountSettings.vue'
import MobilePreferencesSettings from './MobilePreferencesSettings.vue'
import MobileVaultCalendarSettings from './MobileVaultCalendarSettings.vue'
import MobileVaultOverviewSettings from './MobileVaultOverviewSettings.vue'

export const settingsScreens = [
  {
    group: 'Account',
    id: 'my-account',
    name: 'My account',
    icon: InterfaceUserCircle,
    component: MobileMyAccountSettings,
  },
  {
    group: 'Account',
    id: 'preferences',
    name: 'Preferences',
    icon: InterfaceSettingSliderVertical,
    component: MobilePreferencesSettings,
  },
  {
    group: 'Vault',
    id: 'overview',
    name: 'Overview',
    icon: InterfaceSettingCog,
    component: MobileVaultOverviewSettings,
  },
  {
    group: 'Vault',
    id: 'calendars',
    name: 'Calendars',
    icon: InterfaceCalendar,
    component: MobileVaultCalendarSettings,
  },
]
