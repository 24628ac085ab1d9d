import { publicationOf, withdrawn } from '@/shared/publication'
import type { Folder, StoredDocument } from '@/shared/records'
import type { WorkerContext } from '../context'
import { quietly } from './followFolder'

type Published = Pick<StoredDocument | Folder, 'id' | 'sharingUuid' | 'sharing'>

/**
 * A vault that leaves the cloud, or comes into it, publishes nothing: what was written in it meanwhile would otherwise be
 * public by an old decision. What was withdrawn stays so.
 */
export async function endPublications({ $deviceService }: WorkerContext, vaultId: string): Promise<void> {
  const { Documents, Projects } = $deviceService
  const isDecided = ({ sharingUuid, sharing }: Published) => sharingUuid || (sharing && sharing !== 'withdrawn')
  const end = ({ id }: Published) => ({ id, sharingUuid: null, sharing: null })
  // The folders first, since what is in one is published like it.
  await Projects.saveBulk(vaultId, (await Projects.table(vaultId).list()).filter(isDecided).map(end), quietly)
  await Documents.saveBulk(vaultId, (await Documents.listHeads(vaultId)).filter(isDecided).map(end), quietly)
}

/** Earlier versions left archived pages their addresses, and so in the clear. */
export async function withdrawArchived(
  { $deviceService }: WorkerContext,
  vaultId: string,
  pages: StoredDocument[],
): Promise<void> {
  const left = pages.filter(page => page.archived && page.sharingUuid && !publicationOf(page).address)
  const changes = left.map(({ id }) => ({ id, ...withdrawn }))
  await $deviceService.Documents.saveBulk(vaultId, changes, quietly)
}
