import { settleSharing, type SharingChange } from '@/shared/folderSharing'
import type { ChangeRecord, Folder, SaveOptions, StoredDocument } from '@/shared/records'
import type { WorkerContext } from '../context'

/** Like a change from the vault folder: the window and the cloud hear of it, and no file is written. */
export const quietly = { writeToDevice: false, updatedAt: false }

interface PublishedTable {
  context: WorkerContext
  save(vaultId: string, change: SharingChange, options: SaveOptions): Promise<unknown>
}

type Placed = Partial<Pick<StoredDocument, 'projectId'> & Pick<Folder, 'parentId'>>
const placeOf = (record: Placed) => record.projectId ?? record.parentId ?? null

/** What is put into a published folder becomes public, and what leaves it does no longer, whoever moved it. */
export async function followFolder(
  repository: PublishedTable,
  vaultId: string,
  { obj, oldObj, source }: ChangeRecord<StoredDocument | Folder>,
): Promise<void> {
  if (!obj) return
  const { context } = repository
  const [place, placeBefore] = [placeOf(obj), oldObj ? placeOf(oldObj) : null]
  const isMoved = place !== placeBefore
  const isPublicTemplate = 'template' in obj && obj.template && obj.sharingUuid
  if (!isMoved && !isPublicTemplate && obj.sharingUuid === oldObj?.sharingUuid && obj.sharing === oldObj?.sharing)
    return

  const address = await addressOf(context, vaultId, place)
  // What a device gets from the cloud for the first time may have been withdrawn by an earlier version.
  const mayPublish = isMoved && (oldObj || typeof source !== 'number')
  if (address && !obj.sharingUuid && !mayPublish) return
  const wasPublic = oldObj && isMoved ? Boolean(await addressOf(context, vaultId, placeBefore)) : Boolean(address)
  await save(repository, vaultId, settleSharing(obj, { address, wasPublic }))
}

/** The window publishes and withdraws what is in a folder. The device may not have known of all that is in it. */
export async function followPublication(
  { $deviceService: { Documents, Projects } }: WorkerContext,
  vaultId: string,
  { obj, oldObj }: ChangeRecord<Folder>,
): Promise<void> {
  if (!obj || !oldObj || Boolean(obj.sharingUuid) === Boolean(oldObj.sharingUuid)) return
  const around = { address: obj.sharingUuid || null, wasPublic: Boolean(oldObj.sharingUuid) }
  const isInside = (record: Placed) => placeOf(record) === obj.id
  for (const page of (await Documents.table(vaultId).list()).filter(isInside))
    await save(Documents, vaultId, settleSharing(page, around))
  for (const folder of (await Projects.table(vaultId).list()).filter(isInside))
    await save(Projects, vaultId, settleSharing(folder, around))
}

async function addressOf(context: WorkerContext, vaultId: string, folderId: string | null): Promise<string | null> {
  const folder = folderId ? await context.$deviceService.Projects.table(vaultId).get(folderId) : null
  return folder?.sharingUuid || null
}

async function save(repository: PublishedTable, vaultId: string, change: SharingChange | null): Promise<void> {
  if (change) await repository.save(vaultId, change, quietly)
}
