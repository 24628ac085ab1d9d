import { ColorId, type SidebarHideType } from '@/shared/constants'
import type { Reminder } from '../integration/useIntegrationStore'

/** One of the three calendars that a vault has of its own. */
export interface OwnCalendar {
  id: string
  name: string
  defaultReminders: Reminder[]
  velnorColorId: ColorId
  visible: boolean
}

export interface VaultSettings {
  defaultCalendar: OwnCalendar
  tasksInCalendarConfig: OwnCalendar
  pagesInCalendarConfig: OwnCalendar
  integrationsOptions: Record<string, Record<string, unknown> | undefined>
  assistantOptions: { assistantEnabled: boolean; assistantSource: string }
  sidebarOptions: { hideTypes: SidebarHideType[] }
}

export function defaultVaultSettings(): VaultSettings {
  return {
    defaultCalendar: ownCalendar('velnor', 'velnor', ColorId.TURQUOISE),
    tasksInCalendarConfig: ownCalendar('tasks', 'Tasks', ColorId.PINK),
    pagesInCalendarConfig: ownCalendar('pages', 'Pages', ColorId.BLUE),
    integrationsOptions: {},
    assistantOptions: { assistantEnabled: false, assistantSource: 'local' },
    sidebarOptions: { hideTypes: [] },
  }
}

function ownCalendar(id: string, name: string, velnorColorId: ColorId): OwnCalendar {
  return { id, name, defaultReminders: [{ method: 'popup', minutes: 10 }], velnorColorId, visible: true }
}
