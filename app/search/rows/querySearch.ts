import type { AppServices } from '@/services'
import type { QueryOptions } from '@/shared/bus/requests/search'
import { SearchIndex, SearchOperation, ServiceKey } from '@/shared/constants'
import { atMost } from '@/shared/timing'
import { isVaultBeingRead, useAppSettingsStore, useDocumentStore, useEventStore, useVaultStore } from '@/store'
import { useKnownVaults } from '@/store/vault/useKnownVaults'
import { sortResults } from './sortResults'
import type { FoundRows } from './useSearchRows'

const MOST_HITS = 100
/** Milliseconds. */
const LONGEST_SAVE = 300

/** Asks the index, for the user as their settings and their vault are now. */
export async function querySearch(
  { serviceRegistry, commandManager }: AppServices,
  query: string,
  options: Partial<QueryOptions>,
  callerContext: string,
): Promise<FoundRows> {
  const vault = useVaultStore().active
  // At a start, the search is there before the vault is.
  if (!vault) return { rows: [], isIndexing: true }
  const documents = useDocumentStore()
  const isFindable = await documents.whenFindable()
  const hasNews = !documents.isSaved() && (await storeTitles())
  const response = await serviceRegistry.invoke(ServiceKey.SEARCH, SearchOperation.QUERY, {
    query,
    options: {
      ...options,
      activeVault: { id: vault.id, type: vault.type },
      dateTimeOptions: { ...useAppSettingsStore().dateTimeOptions },
      excludeInactive: true,
      limit: MOST_HITS,
    },
    callerContext,
  })
  const { isHidden } = useEventStore()
  const hits = (response?.documents ?? []).filter(hit => hit.searchIndexType !== SearchIndex.EVENT || !isHidden(hit.id))
  const rows = sortResults(hits, commandManager.getAvailableCommands())
  const isCut = response && response.total > response.documents.length
  return {
    rows,
    isIndexing: response?.isIndexing || isVaultBeingRead() || hasNews,
    areTitlesKnown: isFindable && !useKnownVaults().areNamesArriving && !hasNews,
    ...(isCut && { total: response.total }),
  }
}

/**
 * A page is found by the title that was typed a moment ago. Otherwise Enter would make a second one of that name. Answers
 * whether the index will hear of something, for which the search has to be repeated.
 */
async function storeTitles(): Promise<boolean> {
  const documents = useDocumentStore()
  const saved = documents.flush().then(() => documents.isSaved())
  // When the disk is full, nothing is stored, and there is nothing to wait for.
  return (await atMost(LONGEST_SAVE, saved)) ?? true
}
