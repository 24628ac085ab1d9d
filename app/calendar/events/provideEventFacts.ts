import { computed, provide } from 'vue'
import { useServices } from '@/services'
import { IntegrationType } from '@/shared/constants'
import { CalendarInjectionKeys as keys } from '@/shell/tabs/injectionKeys'
import { useEventStore, useVaultSettingsStore } from '@/store'
import { isWritable } from '../sources/calendarSources'
import { calendarOwnerEmailOf } from './attendance'
import { conferencingOf } from './conferencingOf'
import { eventOfItem, type ShownEvent } from './eventOfItem'

/** What the controls of one event need to know of it, kept up to date while they are shown. */
export function provideEventFacts(shown: () => ShownEvent) {
  const { utils } = useServices()
  const settings = useVaultSettingsStore()
  const events = useEventStore()

  const event = computed(() => events.byId(shown().id) ?? eventOfItem(shown()))
  const calendar = computed(() => utils.calendar.calendarOf(event.value))
  const isOwn = computed(() => !event.value.integrationId && event.value.calendarId === settings.defaultCalendar.id)
  const isReader = computed(() => !isOwn.value && !isWritable(calendar.value))
  const canModify = computed(
    () => isOwn.value || (!isReader.value && Boolean(event.value.organizer?.self || event.value.guestsCanModify)),
  )
  const attendees = computed(() => event.value.attendees ?? [])
  const ownerEmail = computed(() => calendarOwnerEmailOf(event.value))
  const isInvitedAtGoogle = () =>
    event.value.integrationType === IntegrationType.GOOGLE_CALENDAR &&
    attendees.value.some(({ email }) => email === ownerEmail.value)

  provide(keys.EVENT, event)
  provide(keys.CALENDAR, calendar)
  provide(
    keys.DEFAULT_CALENDAR,
    computed(() => settings.defaultCalendar),
  )
  provide(keys.IS_READER, isReader)
  provide(keys.CAN_MODIFY, canModify)
  provide(keys.EVENT_ATTENDEES, attendees)
  provide(keys.CALENDAR_OWNER_EMAIL, ownerEmail)
  provide(
    keys.CAN_INVITE_OTHERS,
    computed(() => canModify.value && event.value.guestsCanInviteOthers !== false),
  )
  provide(
    keys.CAN_SEE_OTHER_GUESTS,
    computed(() => canModify.value || event.value.guestsCanSeeOtherGuests !== false),
  )
  provide(
    keys.CAN_UPDATE_ATTENDANCE,
    computed(() => !isReader.value && isInvitedAtGoogle()),
  )
  provide(
    keys.HAS_CONFERENCING,
    computed(() => conferencingOf(event.value) !== null),
  )
  return { event, canModify }
}
