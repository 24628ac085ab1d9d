import { defineStore } from 'pinia'
import { computed } from 'vue'
import { useServices } from '@/services'
import { IntegrationType, IntegrationsOperation, type ColorId } from '@/shared/constants'
import type { CalendarEvent, Integration } from '@/shared/records'
import { lookup } from '../records/getters'
import { RecordIndex } from '../records/RecordIndex'
import { useVaultTable } from '../records/vaultTable'
import { useKnownVaults } from '../vault/useKnownVaults'

/** One calendar of a connected source. */
export interface CalendarEntry {
  id?: string
  selected?: boolean
  visible?: boolean
  state?: 'visible' | 'hidden'
  velnorColorId?: ColorId
  name?: string
  /** The name, in calendars from Google. */
  summary?: string
  color?: string | null
  displayColor?: string | null
  backgroundColor?: string
  [field: string]: unknown
}
export type CalendarRangeKind = 'day' | 'week' | 'month'
export interface Reminder {
  method: 'popup'
  minutes: number
}
export interface CalendarChange {
  /** A feed has one calendar, which has no id. */
  calendar: Partial<CalendarEntry>
  integrationId: string
}

const CALENDAR_SOURCES: readonly IntegrationType[] = [
  IntegrationType.GOOGLE_CALENDAR,
  IntegrationType.ICS_CALENDAR,
  IntegrationType.APPLE_CALENDAR,
]

/** The accounts and calendar sources connected to the active vault. */
export const useIntegrationStore = defineStore('integration', () => {
  const { workers } = useServices()
  const table = useVaultTable<Integration>('integrations')
  const typeIndex = new RecordIndex(table.rows, integration => [integration.type])

  function byId(id: string): Integration | null {
    return table.rows.get(id)
  }
  function byType(type: IntegrationType): Integration[] {
    return typeIndex.rows(type)
  }

  function getCalendarByEvent(event: Pick<CalendarEvent, 'calendarId' | 'integrationId'>): CalendarEntry | null {
    const integration = event.integrationId ? byId(event.integrationId) : null
    if (!integration) return null
    const feed = feedCalendar(integration)
    if (feed) return { ...feed, visible: feed.state === 'visible' }
    return calendarsOf(integration).find(calendar => calendar.id === event.calendarId) ?? null
  }

  /**
   * Starts the integrations as well: when the window started, a new person had no vault yet, and so nothing was
   * started.
   */
  async function refresh(): Promise<void> {
    await table.refresh()
    if (table.isLoaded.value) workers.integrations.emit(IntegrationsOperation.START, {})
  }

  async function deleteIntegration({ id }: { id: string }): Promise<void> {
    await table.remove(id)
  }

  /** The window's copies of a deleted vault; its database is gone already. */
  function deleteVaultIntegrations(vaultId: string): void {
    const ofVault = table.rows.list.filter(integration => integration.vaultId === vaultId)
    table.rows.delete(ofVault.map(integration => integration.id))
  }

  /** The sources fetch the events of that time; they arrive with the changes of the table "events". */
  function calendarRangeChange({ date, calendarType }: { date: Date; calendarType: CalendarRangeKind }): void {
    const vaultId = useKnownVaults().activeVaultId
    if (!vaultId || !CALENDAR_SOURCES.some(type => typeIndex.ids(type).size > 0)) return
    workers.integrations.emit(IntegrationsOperation.EMIT, {
      event: 'calendar-range-change',
      payload: { vaultId, date, calendarType },
    })
  }

  async function updateCalendar({ calendar, integrationId }: CalendarChange): Promise<void> {
    const integration = byId(integrationId)
    if (!integration) return
    const feed = feedCalendar(integration)
    const data = feed
      ? { ...integration.data, calendar: { ...feed, ...calendar } }
      : {
          ...integration.data,
          calendars: calendarsOf(integration).map(entry =>
            entry.id === calendar.id ? { ...entry, ...calendar } : entry,
          ),
        }
    await table.save({ id: integrationId, data })
    // Fetches at once. A calendar that was just chosen has no events yet, and one that was just given up may be the
    // reason why the last run failed.
    const isChoice = calendar.selected || (calendar.selected === false && integration.status === 'error')
    if (isChoice && integration.type === IntegrationType.GOOGLE_CALENDAR) {
      workers.integrations.emit(IntegrationsOperation.MANUAL_RUN, { vaultId: integration.vaultId, id: integrationId })
    }
  }

  async function updateICSDefaultReminders(change: { id: string; defaultReminders: Reminder[] }): Promise<void> {
    const { id, defaultReminders } = change
    await table.save({ id, data: { ...byId(id)?.data, defaultReminders } })
  }

  return {
    list: computed((): readonly Integration[] => table.rows.list),
    byType: lookup(byType),
    byId: lookup(byId),
    isLoaded: table.isLoaded,
    /** Calendar sources are fetching. */
    isLoading: computed((): boolean =>
      CALENDAR_SOURCES.some(type => byType(type).some(({ status }) => status === 'queued' || status === 'processing')),
    ),
    getCalendarByEvent: lookup(getCalendarByEvent),
    save: (integration: Integration): Promise<void> => table.save(integration),
    delete: deleteIntegration,
    deleteVaultIntegrations,
    calendarRangeChange,
    updateCalendar,
    updateICSDefaultReminders,
    refresh,
    clear: table.clear,
    indexedDBUpdate: table.indexedDBUpdate,
    indexedDBDelete: table.indexedDBDelete,
  }
})

function feedCalendar(integration: Integration): CalendarEntry | null {
  return (integration.data?.calendar as CalendarEntry | undefined) ?? null
}

function calendarsOf(integration: Integration): CalendarEntry[] {
  return (integration.data?.calendars as CalendarEntry[] | undefined) ?? []
}
