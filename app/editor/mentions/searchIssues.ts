import type { AppServices } from '@/services'
import type { QueryOptions, SearchHit } from '@/shared/bus/requests/search'
import { useVaultStore } from '@/store'

const MOST_SUGGESTIONS = 5

/** The stored issues of the active vault, of these types, whose title fits the text best. */
export async function searchIssues(
  { serviceRegistry }: AppServices,
  query: string,
  entity: QueryOptions['entity'],
): Promise<SearchHit[]> {
  const { id = '', type } = useVaultStore().active ?? {}
  const reply = await serviceRegistry.invoke('searchService', 'search query', {
    query,
    options: {
      fields: ['title'],
      activeVault: { id, type },
      thisVaultOnly: true,
      excludeInactive: true,
      entity,
      skipCreateDailyDocIfNeeded: true,
      limit: MOST_SUGGESTIONS,
    },
  })
  if (!reply) throw new Error('The search did not answer')
  return reply.documents.slice(0, MOST_SUGGESTIONS)
}
