import { bodyOf, idsOf } from '../../base/Fields'
import { tablesOf, type Session } from '../protocol/Session'
import { adoptStrays } from './adoptStrays'
import { fetchDeleteChanges, fetchRemoteData } from './fetchRemoteData'
import { findHeirs, handOver } from './followHeirs'
import { receiveDeletions } from './receiveDeletions'
import { receiveRows } from './receiveRows'
import { UnsentChanges } from './UnsentChanges'

/**
 * Applies what others have written since the last pull. What has to go back to the cloud because of it is left as owed.
 * The time moves on only when all is applied, so a pull that breaks off is made again.
 */
export async function fetchAndApplyRemoteChanges(session: Session): Promise<void> {
  const { database, syncContext, signal, loadReporter } = session
  const pull = { ...session, unsent: new UnsentChanges(database, syncContext.nodeID, tablesOf(session)) }
  let begunAt = Infinity

  loadReporter.start()
  try {
    const deletions = await fetchDeleteChanges(session)
    const deletedPages = deletions.flatMap(({ service, rows }) =>
      service.tableName === 'documents' ? idsOf(rows) : [],
    )
    const written = new Set<string>()
    const parentIds = new Set<string>()
    for await (const { service, rows } of fetchRemoteData(session)) {
      signal.throwIfAborted()
      // A page that is deleted takes no part in the merge of its day, and frees its file name.
      const [first] = service.tableName === 'documents' ? deletions.filter(deleted => deleted.service === service) : []
      if (first) await receiveDeletions(pull, service, first.rows.splice(0))
      for (const { id } of rows) written.add(`${service.tableName}:${id}`)
      if (service.parentField) for (const row of rows) parentIds.add(bodyOf(row, service.parentField))
      await receiveRows(pull, service, rows)
    }
    // Only now the pages are here into which those of days have gone.
    await handOver(pull, await findHeirs(pull, deletedPages))
    // Folders last: what was moved out of them has left by then.
    for (const { service, rows, date } of deletions.toReversed()) {
      const stillDeleted = rows.filter(({ id }) => !written.has(`${service.tableName}:${id}`))
      if (service.tableName === 'projects') await adoptStrays(pull, [...parentIds], idsOf(stillDeleted))
      await receiveDeletions(pull, service, stillDeleted)
      begunAt = Math.min(begunAt, date ?? syncContext.lastFetchTimestamp ?? 1)
    }
  } finally {
    loadReporter.done()
  }
  syncContext.lastFetchTimestamp = begunAt
  syncContext.ownRevisions = {}
  await syncContext.save()
}
