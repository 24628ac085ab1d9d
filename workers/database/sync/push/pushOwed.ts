import { ChangeType } from '@/shared/records'
import { recordKey } from '../changeSets/readChangesSince'
import { listOwedStates, type CloudState } from '../protocol/cloudStates'
import { CONFLICT } from '../protocol/replies'
import { tablesOf, type Session } from '../protocol/Session'
import { NEVER } from '../protocol/SyncContext'
import { fetchAndApplyRemoteChanges } from '../pull/fetchAndApplyRemoteChanges'
import { giveUp } from './noteOutcomes'
import { processLocalChanges } from './processLocalChanges'

/** How often in a row a change may be refused because another device was faster. */
const ROUNDS = 10
/** When a change is still refused after so many pulls, they do not bring the row. From then on everything is pulled. */
const ROUND_OF_WHOLE_PULL = 5

/**
 * Sends changes that are noted as owed: those that a pull has joined, and those that the cloud refused because another
 * device was faster. Before the latter a pull brings what the other device wrote.
 */
export async function pushOwed(session: Session, hasJustPulled: boolean): Promise<void> {
  for (let round = 1; ; round++) {
    const owed = await listOwed(session)
    if (owed.length === 0) return
    if (round > ROUNDS) return owed.forEach(state => giveUp(session, state, CONFLICT))
    if (round === ROUND_OF_WHOLE_PULL)
      Object.assign(session.syncContext, { lastFetchTimestamp: NEVER, ownRevisions: {} })
    if (round > 1 || !hasJustPulled) await fetchAndApplyRemoteChanges(session)

    const changes = await Promise.all(
      (await listOwed(session)).map(async ({ table, key }) => {
        const isStored = await session.database.table(table).get(key)
        return { type: isStored ? ChangeType.UPDATE : ChangeType.DELETE, table, key }
      }),
    )
    await processLocalChanges(session, changes)
  }
}

async function listOwed(session: Session): Promise<CloudState[]> {
  const owed = await listOwedStates(session.database, tablesOf(session))
  return owed.filter(state => !state.isTooLarge && !session.givenUp.has(recordKey(state)))
}
