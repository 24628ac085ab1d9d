import { uniqBy } from 'lodash-es'
import { findByKey } from '@/entities/integration/findByKey'
import type { AppServices } from '@/services'
import { useVaultStore } from '@/store'

const MOST_SUGGESTIONS = 5

/**
 * Searches the stored issues of the active vault. Issues whose key is typed come first, then those whose title fits
 * best.
 */
export async function searchIssues(
  { serviceRegistry }: AppServices,
  query: string,
  entity: string[],
): Promise<{ id: string }[]> {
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
  return uniqBy([...findByKey(query, entity), ...reply.documents], 'id').slice(0, MOST_SUGGESTIONS)
}
