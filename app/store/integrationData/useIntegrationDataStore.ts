import { defineStore } from 'pinia'
import { computed } from 'vue'
import { useServices } from '@/services'
import { DatabaseOperation } from '@/shared/constants'
import { deserializeTaskDateObject, extractDate } from '@/shared/dates/dateObjects'
import { isInRange, type CalendarRange } from '@/shared/dates/ranges'
import type { IntegrationCalendarItem, IntegrationData, TaskDateObject } from '@/shared/records'
import { calendarItemTimes } from '../records/calendarItemTimes'
import type { Change } from '../records/changes'
import { followTimeZone } from '../records/datedRecords'
import { lookup } from '../records/getters'
import { RecordIndex } from '../records/RecordIndex'
import { useVaultTable } from '../records/vaultTable'

const DATED = 'dated'

/** The issues, notifications and other items that the integrations of the active vault pulled. */
export const useIntegrationDataStore = defineStore('integrationData', () => {
  const { workers } = useServices()
  const table = useVaultTable<IntegrationData>('integrationsData', { read: readItem })
  const typeIndex = new RecordIndex(table.rows, item => [typeOf(item)])
  const keyIndex = new RecordIndex(table.rows, item => (typeof item.key === 'string' ? [item.key] : []))
  const datedIndex = new RecordIndex(table.rows, item => (extractDate(datesOf(item).start) ? [DATED] : []))

  function byId(id: string): IntegrationData | null {
    return table.rows.get(id)
  }
  function byType(type: string): IntegrationData[] {
    return typeIndex.rows(type)
  }
  function byKey(key: string): IntegrationData | null {
    return keyIndex.first(key)
  }

  function byRange(range: CalendarRange): IntegrationCalendarItem[] {
    return datedIndex
      .rows(DATED)
      .filter(item => isInRange(datesOf(item), range))
      .map(item => ({
        ...item,
        ...calendarItemTimes(datesOf(item)),
        type: 'integration',
        name: `${textOf(item.key)} ${textOf(item.text)}`,
      }))
  }

  async function batchUpdate(items: readonly Change<IntegrationData>[]): Promise<void> {
    const changed = items.map(item => table.rows.merge(item))
    const [first] = changed
    if (!first) return
    await workers.database.request(DatabaseOperation.SAVE_BULK, 'integrationsData', first.vaultId, { entity: changed })
  }

  /** Changes of the window's copy alone: nothing is saved. */
  const mutations = {
    update: (item: Change<IntegrationData>) => void table.rows.merge(item),
  }

  return {
    list: computed((): readonly IntegrationData[] => table.rows.list),
    byId: lookup(byId),
    byType: lookup(byType),
    byKey: lookup(byKey),
    isLoaded: table.isLoaded,
    byRange: lookup(byRange),
    update: table.save,
    batchUpdate,
    refresh: table.refresh,
    followTimeZone: (former: string): void => followTimeZone(table.rows, former),
    clear: table.clear,
    indexedDBUpdate: table.indexedDBUpdate,
    indexedDBDelete: table.indexedDBDelete,
    mutations,
  }
})

/** The word before the first "/" of an item's id. */
function typeOf(item: IntegrationData): string {
  return item.id.split('/', 1)[0]!
}

function readItem(item: IntegrationData): IntegrationData {
  if (!item.start) return item
  const { start, end } = datesOf(item)
  return { ...item, start: deserializeTaskDateObject(start), end: deserializeTaskDateObject(end) }
}

function datesOf(item: IntegrationData): { start?: TaskDateObject | null; end?: TaskDateObject | null } {
  return item as { start?: TaskDateObject | null; end?: TaskDateObject | null }
}

function textOf(value: unknown): string {
  return typeof value === 'string' ? value : ''
}
