import type { AppServices } from '@/services'
import { SearchIndex, SearchOperation, ServiceKey } from '@/shared/constants'
import { useDocumentStore, useVaultStore } from '@/store'
import { querySearch } from '../rows/querySearch'
import type { SearchRow } from '../rows/SearchRow'
import type { FoundRows } from '../rows/useSearchRows'

/** What the bar lists for its text: commands after ">", the pages opened lately for no text, else what is found. */
export async function findBarRows(
  services: AppServices,
  text: string,
  includeInteractions: boolean,
): Promise<FoundRows> {
  const caller = 'SearchComponent get query'
  if (text.trim() === '>') return { rows: commandRows(services) }
  if (text.startsWith('>')) return querySearch(services, text, { thisVaultOnly: true, entity: 'commands' }, caller)

  const found = text.trim()
    ? await querySearch(services, text, { thisVaultOnly: true }, caller)
    : { rows: includeInteractions ? await interactionRows(services) : [] }
  return { ...found, rows: [...found.rows, ...metaResults(services, text)] }
}

function commandRows({ commandManager, shortcutsManager }: AppServices): SearchRow[] {
  const commands = commandManager.getAvailableCommands()
  return Object.values(shortcutsManager.availableShortcuts).flatMap(id => {
    const command = commands.get(id)
    if (!command) return []
    const { displayLabel: title, keybind } = command
    return { id, title, keybind, searchIndexType: SearchIndex.COMMANDS, vaultId: 'commands', isActiveVault: true }
  })
}

/** The pages are shown as they are now, not as they were when they were opened. */
async function interactionRows({ serviceRegistry, entities }: AppServices): Promise<SearchRow[]> {
  const vaultId = useVaultStore().activeVaultId ?? ''
  const reply = await serviceRegistry.invoke(ServiceKey.SEARCH, SearchOperation.GET_INTERACTIONS, {
    vaultId,
    callerContext: 'SearchComponent interactions',
  })
  return (reply?.documents ?? []).flatMap(({ id }) => {
    const page = useDocumentStore().byId(id)
    if (!page || page.archived) return []
    const { dailyDoc, start, end, template } = page
    const searchIndexType = dailyDoc ? SearchIndex.MY_DAY : template ? SearchIndex.TEMPLATE : SearchIndex.DOCUMENT
    const title = entities.page.displayTitle(page)
    return { id, vaultId, title, dailyDoc, start, end, searchIndexType, isActiveVault: true }
  })
}

/** The ways on from the text itself. */
function metaResults({ shortcutsManager, utils }: AppServices, text: string): SearchRow[] {
  const { keybinds, availableShortcuts } = shortcutsManager
  const vaultId = useVaultStore().activeVaultId ?? ''
  const hasText = text.trim() !== ''
  const row = (searchIndexType: SearchIndex, title: string, alias = ''): SearchRow => {
    const keybind = keybinds[alias]?.keybind
    return { id: '', vaultId, searchIndexType, title, keybind, query: text, isActiveVault: true }
  }

  const rows = [row(SearchIndex.OPEN_SEARCH, 'Open full search', availableShortcuts.OPEN_FULL_SEARCH)]
  if (hasText) rows.unshift(row(SearchIndex.NEW_DOCUMENT, text))
  if (utils.assistant.assistantEnabled) {
    const title = hasText ? 'Search with assistant' : 'Search with Assistant'
    rows.push(row(SearchIndex.ASSISTANT_QUERY, title, availableShortcuts.OPEN_XRAY))
  }
  return rows
}
