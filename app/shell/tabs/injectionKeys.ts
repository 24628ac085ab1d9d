import type { InjectionKey, Ref } from 'vue'
import type { CalendarEvent, TabData } from '@/shared/records'
import type { PageListType } from '@/shared/constants'
import type { CalendarEntry } from '@/store/integration/useIntegrationStore'

type Reactive<Value> = Readonly<Ref<Value>>

/** What a tab hands to everything inside it. A component that may stand outside a tab injects with a default. */
export const TabInjectionKeys = {
  TAB_ID: Symbol('tabId') as InjectionKey<string>,
  TAB_GROUP_ID: Symbol('tabGroupId') as InjectionKey<string>,
  ENTITY_ID: Symbol('entityId') as InjectionKey<string | null>,
  /** The type under which the components repository is asked. */
  ENTITY_TYPE: Symbol('entityType') as InjectionKey<Reactive<string>>,
  IS_ACTIVE: Symbol('isActive') as InjectionKey<Reactive<boolean>>,
  /** In pixels. */
  TAB_WIDTH: Symbol('tabWidth') as InjectionKey<Reactive<number>>,
  TAB_DATA: Symbol('tabData') as InjectionKey<Reactive<TabData>>,
  SET_SCROLL_POSITION: Symbol('setScrollPosition') as InjectionKey<(position: number, key: string) => void>,
  GET_SCROLL_POSITION: Symbol('getScrollPositionById') as InjectionKey<(key: string) => number | undefined>,
  UPDATE_TAB_DATA: Symbol('updateTabData') as InjectionKey<(data: TabData) => void>,
  /** Reserved: nobody provides these three yet. */
  ON: Symbol('tab-on') as InjectionKey<(event: string, listener: (data: unknown) => void) => void>,
  OFF: Symbol('tab-off') as InjectionKey<(event: string, listener: (data: unknown) => void) => void>,
  EMIT: Symbol('tab-emit') as InjectionKey<(event: string, data?: unknown) => void>,
} as const

/** What the editor of an event hands to its rows. */
export const CalendarInjectionKeys = {
  CALENDAR: Symbol('calendar') as InjectionKey<Reactive<CalendarEntry | null>>,
  EVENT: Symbol('event') as InjectionKey<Reactive<CalendarEvent>>,
  CAN_MODIFY: Symbol('canModify') as InjectionKey<Reactive<boolean>>,
  EVENT_ATTENDEES: Symbol('eventAttendees') as InjectionKey<Reactive<NonNullable<CalendarEvent['attendees']>>>,
  DEFAULT_CALENDAR: Symbol('defaultCalendar') as InjectionKey<Reactive<unknown>>,
  CALENDAR_OWNER_EMAIL: Symbol('calendarOwnerEmail') as InjectionKey<Reactive<string | null>>,
  IS_READER: Symbol('isReader') as InjectionKey<Reactive<boolean>>,
  CAN_INVITE_OTHERS: Symbol('canInviteOthers') as InjectionKey<Reactive<boolean>>,
  CAN_SEE_OTHER_GUESTS: Symbol('canSeeOthers') as InjectionKey<Reactive<boolean>>,
  CAN_UPDATE_ATTENDANCE: Symbol('canUpdateAttendance') as InjectionKey<Reactive<boolean>>,
  HAS_CONFERENCING: Symbol('hasConferencing') as InjectionKey<Reactive<boolean>>,
} as const

export const PageListInjectionKeys = {
  TYPE: Symbol('pageListType') as InjectionKey<PageListType>,
} as const
