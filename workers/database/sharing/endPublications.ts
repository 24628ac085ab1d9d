import { publicationOf } from '@/shared/publication'
import type { StoredDocument } from '@/shared/records'
import type { WorkerContext } from '../context'
import { quietly } from './quietly'

/**
 * A vault that leaves the cloud, or comes into it, publishes nothing: what was written in it meanwhile would otherwise be
 * public by an old decision.
 */
export async function endPublications({ $deviceService }: WorkerContext, vaultId: string): Promise<void> {
  const { Documents, Projects } = $deviceService
  const end = ({ id, sharingUuid }: { id: string; sharingUuid?: string | null }) =>
    sharingUuid ? { id, sharingUuid: null } : []
  await Projects.saveBulk(vaultId, (await Projects.table(vaultId).list()).flatMap(end), quietly)
  await Documents.saveBulk(vaultId, (await Documents.listHeads(vaultId)).flatMap(end), quietly)
}

/** Earlier versions left archived pages their addresses, and so in the clear. */
export async function withdrawArchived(
  { $deviceService }: WorkerContext,
  vaultId: string,
  pages: StoredDocument[],
): Promise<void> {
  const left = pages.filter(page => page.sharingUuid && !publicationOf(page))
  const changes = left.map(({ id }) => ({ id, sharingUuid: null }))
  await $deviceService.Documents.saveBulk(vaultId, changes, quietly)
}
