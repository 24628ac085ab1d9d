import type { BaseIndexedDB } from '../BaseIndexedDB'
import { completeSettings } from '../settings'
import { readStored } from './Draft'
import { storeInTurn } from './saveRecords'

/** Stores the records as they are, in the form that their vault has now. */
export async function resealRecords<Row extends { id: string }>(
  repository: BaseIndexedDB<Row>,
  vaultId: string,
  ids: string[],
): Promise<void> {
  const settings = completeSettings({ writeToDevice: false, postprocess: false, updatedAt: false })
  await storeInTurn(repository, vaultId, ids, settings, async waiting => {
    const { read, stored } = await readStored(repository, vaultId, waiting)
    return [...stored.values()].map(record => {
      const { id } = record
      return { id, read: read.get(id)!, stored: record, given: { id }, fields: record }
    })
  })
}
