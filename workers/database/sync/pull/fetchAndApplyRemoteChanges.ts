import { bodyOf, idsOf } from '../../base/Fields'
import { moveAttachments, readDayTemplate } from '../../repositories/joinPages'
import { tablesOf, type Session } from '../protocol/Session'
import { listSeenRevisions, noteSeen } from '../protocol/SyncContext'
import type { SyncedRecord } from '../services/SyncableService'
import { moveOrphansUp } from './moveOrphansUp'
import { fetchDeletions } from './afterBackup'
import { fetchRemoteData } from './fetchRemoteData'
import { findMergedPages } from './followMergedPages'
import { listNewlyDeleted, receiveDeletions } from './receiveDeletions'
import { receiveRows } from './receiveRows'
import { UnsentChanges } from './UnsentChanges'

/**
 * Fetches and applies what other devices have written since the last pull. What has to be sent back because of it is
 * noted as owed. The time of the last pull is set only at the end. After one that broke off the next pull asks for all
 * deletions again, and for the rows that are not here yet.
 */
export async function fetchAndApplyRemoteChanges(session: Session): Promise<void> {
  const { database, syncContext, signal, loadReporter } = session
  let begunAt = Infinity
  let start: number | undefined
  let lastRevision = 0
  const note = (rows: SyncedRecord[]) => {
    for (const { revision } of rows) lastRevision = Math.max(lastRevision, Number(revision) || 0)
  }

  loadReporter.start()
  try {
    const { deletions, lost } = await fetchDeletions(session)
    const unsent = new UnsentChanges(database, syncContext.nodeID, tablesOf(session))
    const pull = { ...session, unsent, lost, dayTemplate: await readDayTemplate(session) }
    if (!lost) lastRevision = Math.max(...listSeenRevisions(syncContext))
    start = deletions[0]?.start
    for (const { rows } of deletions) note(rows)
    const deletedPages = deletions.flatMap(({ service, rows }) =>
      service.tableName === 'documents' ? idsOf(rows) : [],
    )
    const written = new Set<string>()
    const parentIds = new Set(syncContext.reached?.parentIds)
    for await (const { service, rows, start: startOfRows, reached: revisions } of fetchRemoteData(session)) {
      signal.throwIfAborted()
      // A backup may have been put back meanwhile, and the next pull has to notice what is lost.
      if (startOfRows !== start) throw new Error('The backend was started again during a pull')
      note(rows)
      if (!lost) await noteSeen(syncContext, lastRevision)
      const deleted = deletions.find(other => other.service === service)
      for (const { id } of rows) written.add(`${service.tableName}:${id}`)
      if (service.parentField) for (const row of rows) parentIds.add(bodyOf(row, service.parentField))
      await receiveRows(pull, service, rows, deleted?.rows)
      if (!revisions) continue
      syncContext.reached = { revisions, parentIds: [...parentIds] }
      await syncContext.save()
    }
    // Only now have the pages arrived into which those of days were merged.
    await moveAttachments(pull, await findMergedPages(pull, deletedPages))
    // Folders last, after what was moved out of them.
    for (const { service, rows, date } of deletions.toReversed()) {
      const stillDeleted = rows.filter(({ id }) => !written.has(`${service.tableName}:${id}`))
      if (service.tableName === 'projects')
        await moveOrphansUp(pull, [...parentIds], await listNewlyDeleted(pull, service.tableName, stillDeleted))
      await receiveDeletions(pull, service, stillDeleted)
      begunAt = Math.min(begunAt, date ?? syncContext.lastFetchTimestamp ?? 1)
    }
  } finally {
    loadReporter.done()
  }
  const seen = { start, lastRevision, writtenIn: [], reached: undefined }
  Object.assign(syncContext, { lastFetchTimestamp: begunAt, ownRevisions: {}, ...seen })
  await syncContext.save()
}
