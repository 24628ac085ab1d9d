import type { ChangeSource } from '@/shared/records'
import { isInsideFolder } from '@/shared/vaultFolder'
import type { BaseIndexedDB } from '../BaseIndexedDB'
import { completeSettings } from '../settings'
import { readStored, type Draft, type StoredFields } from './Draft'
import { storeInTurn } from './saveRecords'

export interface RewriteOptions {
  clientId?: ChangeSource
  /** The record as its file still has it, when that is not what is stored; null when there is no file yet. */
  onDisk?: object | null
}

/**
 * Makes the records' markdown anew and writes their files, from what is stored at that moment: whoever asks for it has
 * an older copy. A file that lies in the vault keeps its name, which a person may have chosen. Answers the records.
 */
export async function rewriteRecords<Row extends { id: string }>(
  repository: BaseIndexedDB<Row>,
  vaultId: string,
  ids: string[],
  { clientId, onDisk }: RewriteOptions,
): Promise<Row[]> {
  const settings = completeSettings({ clientId, updatedAt: false })
  const folder = repository.vault(vaultId)?.filepath ?? ''
  const isInVault = ({ filepath }: StoredFields) =>
    Boolean(filepath && isInsideFolder(filepath, folder, repository.context.$config.sep))
  const rewritten = await storeInTurn(repository, vaultId, ids, settings, async waiting => {
    const { read, stored } = await readStored(repository, vaultId, waiting)
    return [...stored.values()].map(record => ({
      ...draftRewrite(record, read.get(record.id)!, onDisk as StoredFields | null | undefined),
      keepsPath: onDisk === undefined && isInVault(record),
    }))
  })
  return [...rewritten.values()] as unknown as Row[]
}

function draftRewrite(record: StoredFields, read: StoredFields, onDisk: StoredFields | null | undefined): Draft {
  const filepath = (onDisk === undefined ? record.filepath : onDisk?.filepath) ?? null
  const { filepath: _path, mdContent: _markdown, ...given } = record
  return { id: record.id, read, stored: { ...record, filepath }, given, fields: { id: record.id, filepath }, onDisk }
}
