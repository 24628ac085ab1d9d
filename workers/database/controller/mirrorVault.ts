import type { Vault } from '@/shared/records'
import type { BaseIndexedDB, Fields } from '../base/BaseIndexedDB'
import type { WorkerContext } from '../context'

const AT_ONCE = 50
const anyId = /[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}/gi

/** Copies a vault with all that it holds. The copy has no files, or a deletion in it would reach the original's. */
export async function mirrorVault(context: WorkerContext, vault: Vault): Promise<void> {
  const { Vaults, vaults, Projects, Events, Integrations, Documents, Images } = context.$deviceService
  const repositories = [Projects, Events, Integrations, Documents, Images] as unknown as BaseIndexedDB<{ id: string }>[]

  const copied = await Promise.all(repositories.map(repository => repository.list(vault.id)))
  const newIds = new Map([[vault.id, crypto.randomUUID()]])
  for (const { id } of copied.flat()) if (id.match(anyId)?.[0] === id) newIds.set(id, crypto.randomUUID())

  const { id, filepath: _filepath, ...fields } = vault
  const copy = { ...fields, id: newIds.get(id)!, name: `${vault.name} copy` }
  await Vaults.save('', copy)
  await vaults.require(copy.id)

  for (const [index, repository] of repositories.entries()) {
    const records = await withImageBytes(context, vault.id, repository, copied[index]!)
    for (let start = 0; start < records.length; start += AT_ONCE) {
      const slice = records.slice(start, start + AT_ONCE).map(record => mirrorRecord(record, newIds))
      await repository.saveBulk(copy.id, slice)
    }
  }
}

/** Ids stand in many places: parents, folders, owners, and the links and images of pages. */
function mirrorRecord(record: { id: string }, newIds: Map<string, string>): Fields<{ id: string }> {
  const text = JSON.stringify({ ...record, filepath: undefined, isOnDisk: undefined })
  return JSON.parse(text.replace(anyId, id => newIds.get(id) ?? id)) as { id: string }
}

async function withImageBytes(
  context: WorkerContext,
  vaultId: string,
  repository: BaseIndexedDB<{ id: string }>,
  records: { id: string; filepath?: string | null }[],
): Promise<{ id: string }[]> {
  const { Images, ImageData } = context.$deviceService
  if ((repository as unknown) !== Images) return records
  return Promise.all(
    records.map(async image => {
      const stored = await ImageData.retrieveDecryptedImage(vaultId, image)
      return { ...image, data: stored ?? (await ImageData.readFromDisk(vaultId, image)) }
    }),
  )
}
