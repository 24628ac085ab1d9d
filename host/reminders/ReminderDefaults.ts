import { IntegrationType } from '@/shared/constants'
import type { CalendarEvent, Integration, LocalConfig } from '@/shared/records'

interface Reminder {
  method?: string
  minutes?: number
}
interface WithDefaults {
  id?: string
  defaultReminders?: Reminder[]
}

const DEFAULT_TASK_TIMEOUT: Reminder[] = [{ method: 'popup', minutes: 10 }]
const DEFAULT_CALENDAR_TIMEOUT: Reminder[] = [{ method: 'popup', minutes: 10 }]

/** How many minutes before their start the tasks and events of one vault remind. */
export class ReminderDefaults {
  private tasks: Reminder[] | undefined
  private ownCalendar: Reminder[] | undefined
  private readonly integrations = new Map<string, Integration>()

  setLocalConfig(records: LocalConfig[]): void {
    const remindersOf = (id: string) =>
      (records.find(record => record.id === id) as WithDefaults | undefined)?.defaultReminders
    this.tasks = remindersOf('tasksInCalendarConfig') ?? DEFAULT_TASK_TIMEOUT
    this.ownCalendar = remindersOf('defaultCalendar') ?? DEFAULT_CALENDAR_TIMEOUT
  }

  setIntegration(id: string, integration: Integration | null): void {
    if (integration) this.integrations.set(id, integration)
    else this.integrations.delete(id)
  }

  ofTasks(): number[] {
    return popups(this.tasks ?? [])
  }

  /** While the defaults of its calendar are not known, an event does not remind, whatever it asks for itself. */
  ofEvent(event: CalendarEvent): number[] {
    const defaults = this.ofCalendar(event)
    if (!defaults) return []
    const { overrides = [], useDefault = overrides.length === 0 } = event.reminders ?? {}
    return popups(useDefault ? defaults : overrides)
  }

  private ofCalendar({ integrationType, integrationId, calendarId }: CalendarEvent): Reminder[] | undefined {
    const data = this.integrations.get(integrationId ?? '')?.data
    switch (integrationType) {
      case IntegrationType.ICS_CALENDAR:
        return data && ((data as WithDefaults).defaultReminders ?? DEFAULT_CALENDAR_TIMEOUT)
      case IntegrationType.GOOGLE_CALENDAR:
        return (data?.['calendars'] as WithDefaults[] | undefined)?.find(({ id }) => id === calendarId)
          ?.defaultReminders
      default:
        return calendarId === 'velnor' ? this.ownCalendar : undefined
    }
  }
}

/** Reminders by e-mail are sent by the calendar itself. */
function popups(reminders: Reminder[]): number[] {
  const minutes = reminders.flatMap(({ method, minutes: before = -1 }) => (method === 'popup' ? before : []))
  return [...new Set(minutes.filter(before => before >= 0))]
}
