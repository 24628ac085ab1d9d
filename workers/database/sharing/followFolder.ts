import { settleSharing, type SharingChange } from '@/shared/publication'
import type { ChangeRecord, Folder, SaveOptions, StoredDocument } from '@/shared/records'

/** Like a change from the vault folder: the window and the cloud hear of it, and no file is written. */
export const quietly = { writeToDevice: false, updatedAt: false }

interface Folders {
  addressOf(vaultId: string, folderId: string): Promise<string | null>
}
interface PublishedTable {
  table(vaultId: string): { list(): Promise<(StoredDocument | Folder)[]> }
  save(vaultId: string, change: SharingChange, options: SaveOptions): Promise<unknown>
}

type Placed = Partial<Pick<StoredDocument, 'projectId'> & Pick<Folder, 'parentId'>>
const placeOf = (record: Placed) => record.projectId ?? record.parentId ?? null

/** What is put into a published folder becomes public, and what leaves it does no longer, whoever moved it. */
export async function followFolder(
  repository: PublishedTable,
  folders: Folders,
  vaultId: string,
  { obj, oldObj, source }: ChangeRecord<StoredDocument | Folder>,
): Promise<void> {
  if (!obj) return
  const [place, placeBefore] = [placeOf(obj), oldObj ? placeOf(oldObj) : null]
  const isMoved = place !== placeBefore
  const isPublicTemplate = 'template' in obj && obj.template && obj.sharingUuid
  if (!isMoved && !isPublicTemplate && obj.sharingUuid === oldObj?.sharingUuid && obj.sharing === oldObj?.sharing)
    return

  // What a device gets from the cloud for the first time may have been withdrawn by an earlier version.
  const mayPublish = isMoved && (oldObj || typeof source !== 'number')
  const isPrivate = !obj.sharingUuid && !obj.sharing
  if (isPrivate && !mayPublish) return
  const address = place && (await folders.addressOf(vaultId, place))
  if (address && !obj.sharingUuid && !mayPublish) return
  if (isPrivate && !address) return
  const addressBefore = oldObj && isMoved ? placeBefore && (await folders.addressOf(vaultId, placeBefore)) : address
  await save(repository, vaultId, settleSharing(obj, { address, wasPublic: Boolean(addressBefore) }))
}

/** The window publishes and withdraws what is in a folder. The device may not have known of all that is in it. */
export async function followPublication(
  repositories: PublishedTable[],
  vaultId: string,
  { obj, oldObj }: ChangeRecord<Folder>,
): Promise<void> {
  if (!obj || !oldObj || Boolean(obj.sharingUuid) === Boolean(oldObj.sharingUuid)) return
  const around = { address: obj.sharingUuid || null, wasPublic: Boolean(oldObj.sharingUuid) }
  for (const repository of repositories) {
    const inside = (await repository.table(vaultId).list()).filter(record => placeOf(record) === obj.id)
    for (const record of inside) await save(repository, vaultId, settleSharing(record, around))
  }
}

async function save(repository: PublishedTable, vaultId: string, change: SharingChange | null): Promise<void> {
  if (change) await repository.save(vaultId, change, quietly)
}
