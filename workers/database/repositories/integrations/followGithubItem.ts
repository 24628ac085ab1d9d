import { GithubOperation, INITIAL_LOAD, type GithubItem } from '@/shared/github'
import { ChangeType, type ChangeRecord, type IntegrationData } from '@/shared/records'
import type { WorkerContext } from '../../context'

/**
 * Reports new comments and requests for reviews to the integrations worker, except for items that are loaded for the
 * first time.
 */
export async function followGithubItem(
  { $deviceService, emit }: WorkerContext,
  vaultId: string,
  itemChange: ChangeRecord<IntegrationData>,
): Promise<void> {
  if (!itemChange.key.startsWith('github_')) return
  const change = itemChange as ChangeRecord<GithubItem>
  const { type, source, obj, oldObj } = change
  if (type !== ChangeType.UPDATE || source === INITIAL_LOAD || !obj?.integrationId || !oldObj) return
  if (obj.comments === oldObj.comments && reviewersOf(obj) === reviewersOf(oldObj)) return

  const config = await $deviceService.Integrations.retrieve(vaultId, obj.integrationId)
  if (config) emit('integrations', GithubOperation.PROCESS_REMOTE_CHANGE, { ...change, config })
}

function reviewersOf({ requested_reviewers = [] }: GithubItem): string {
  return requested_reviewers.map(({ id }) => id).join()
}
