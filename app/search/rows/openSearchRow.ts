import type { AppServices } from '@/services'
import { SearchIndex, TabType } from '@/shared/constants'
import { extractDate, parseDayKey } from '@/shared/dates'
import type { TabData } from '@/shared/records'
import { openEventModal } from '@/shell/openEventModal'
import { reachVault, useDocumentStore, useEventStore, useIntegrationDataStore } from '@/store'
import type { TrackingActionSource } from '@/tracking'
import { trackerOf, type SearchRow } from './SearchRow'

/** Its keys and its button decide between this tab, a new one and a split. */
export type ChoiceEvent = MouseEvent | KeyboardEvent

const settingsTabs: Record<string, string> = { github: 'github-integration', jira: 'jira-integration' }

/** Goes where a row leads, into another vault if need be, or does what it says. */
export async function openSearchRow(
  services: AppServices,
  row: SearchRow,
  event?: ChoiceEvent,
  source?: TrackingActionSource,
): Promise<void> {
  const { encryption, tabs, entities, events, modalStack, shortcutsManager, utils } = services
  const open = (entityId: string, type: TabType, data?: TabData) =>
    tabs.openTabWithEvent(tabs.createNewTabObject(entityId, type, data), event)
  const openDay = (date: Date | null, data?: TabData) =>
    open(TabType.MY_DAY, TabType.MY_DAY, { ...data, date: date ?? new Date() })

  if (!row.isActiveVault) await reachVault(row.vaultId)
  const tracker = trackerOf(row)
  if (tracker) {
    const items = useIntegrationDataStore()
    if (!items.isLoaded) await items.refresh()
    return void entities[tracker].openModal(row.id, source)
  }

  switch (row.searchIndexType) {
    case SearchIndex.COMMANDS:
      return shortcutsManager.runShortcut(row.id)
    case SearchIndex.SETTINGS:
      return utils.navigation.openSettings(settingsTabs[row.id] ?? row.id)
    case SearchIndex.OPEN_SEARCH:
      return events.emit('open-full-search', { query: row.query })
    case SearchIndex.ASSISTANT_QUERY:
      return events.emit('open-full-search', { query: row.query, type: 'assistant' })
    case SearchIndex.NEW_DOCUMENT:
      if (encryption.isVaultLocked) return encryption.openPassphraseModal()
      return open(await utils.page.newPage({ title: row.title.trim() }), TabType.DOCUMENT)
    case SearchIndex.VIEW:
      return open(row.id, TabType.VIEW)
    case SearchIndex.PROJECT:
      return open(row.id, TabType.PROJECT)
    case SearchIndex.MY_DAY:
      return openDay(row.dailyDoc ? parseDayKey(row.dailyDoc) : null, placeInText(row))
    case SearchIndex.EVENT: {
      const found = useEventStore().byId(row.id)
      return found ? openEventModal(found, modalStack) : openDay(extractDate(row.start))
    }
    default:
      // A tab for a page that is not there would begin a new one.
      if (await useDocumentStore().isThere(row.id)) await open(row.id, TabType.DOCUMENT, placeInText(row))
  }
}

/** A page that was found by its text opens at the words that its excerpt marks. */
export function placeInText({ match = {}, highlights }: SearchRow): { found?: string[] } {
  const marked = highlights?.content?.flatMap(({ highlight, text }) => (highlight ? text.toLowerCase() : [])) ?? []
  const [first] = marked
  if (!first) return {}
  // The index keeps parts of what is one word here, such as any in Japanese.
  const term = Object.keys(match).find(each => each.startsWith(first)) ?? first
  return { found: [term, ...marked, ...Object.keys(match).filter(each => match[each]?.includes('content'))] }
}
