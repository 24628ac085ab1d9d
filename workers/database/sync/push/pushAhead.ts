import { ChangeType } from '@/shared/records'
import { bodyOf, idsOf } from '../../base/Fields'
import { completeSettings } from '../../base/settings'
import type { OutgoingChange } from '../changeSets/changes'
import { isInCloud, readCloudStates } from '../protocol/cloudStates'
import type { Session } from '../protocol/Session'
import { dayOf } from '../pull/mergeDailyDocs'
import type { SyncedRecord } from '../services/SyncableService'
import { processLocalChanges } from './processLocalChanges'

/**
 * Sends new pages before a pull, which can take many connections over a weak line. Nobody else can have changed them.
 *
 * A change of a page that is known there waits for the pull: if its answer were lost, nobody could tell whose a line is that
 * two people have written. So does a new page that was changed after it had been sent without an answer: the cloud may have
 * its former words. A new folder waits with what lies in it, and where there are files all pages but those of days: what
 * arrives can turn out to be the same (`findTwins.ts`).
 */
export async function pushAhead(session: Session, changes: OutgoingChange[]): Promise<void> {
  try {
    await processLocalChanges(session, await listNewPages(session, changes))
  } catch (error) {
    session.signal.throwIfAborted()
    // The pull may bring what was missing, such as the account's keys. All is sent after it.
    console.warn('New pages were not sent ahead', error)
  }
}

async function listNewPages(
  { context, database, vaultId }: Session,
  changes: OutgoingChange[],
): Promise<OutgoingChange[]> {
  const written = changes.filter(({ table, type }) => table === 'documents' && type !== ChangeType.DELETE)
  if (written.length === 0) return []
  const keys = written.map(({ key }) => key)
  const pages = await database.table<SyncedRecord>('documents').getExisting(keys)
  const folderOf = (page: SyncedRecord) => bodyOf(page, 'projectId')
  const [states, folders] = await Promise.all([
    readCloudStates(database, 'documents', keys),
    readCloudStates(database, 'projects', pages.map(folderOf)),
  ])
  const hasFiles = context.$deviceService.Documents.shouldWrite(vaultId, completeSettings())
  const isNew = ({ id, updatedAt }: SyncedRecord) => {
    const { revision, sentRow } = states.get(id) ?? {}
    return revision === undefined && (!sentRow || sentRow.updatedAt === updatedAt)
  }
  const mayGo = (page: SyncedRecord) =>
    isNew(page) && (dayOf(page) || !hasFiles) && (!folderOf(page) || isInCloud(folders.get(folderOf(page))))
  const going = new Set(idsOf(pages.filter(mayGo)))
  return written.filter(({ key }) => going.has(key))
}
