import { ChangeType } from '@/shared/records'
import type { OutgoingChange } from '../changeSets/changes'
import { recordKey } from '../changeSets/readChangesSince'
import { listOwedStates, type CloudState } from '../protocol/cloudStates'
import { CONFLICT } from '../protocol/replies'
import { tablesOf, type Session } from '../protocol/Session'
import { forgetPulls } from '../protocol/SyncContext'
import { fetchAndApplyRemoteChanges } from '../pull/fetchAndApplyRemoteChanges'
import { giveUp } from './noteOutcomes'
import { processLocalChanges } from './processLocalChanges'

/**
 * How often in a row other devices may be faster. Then the next attempt follows their last change, of which the live
 * socket tells.
 */
const ROUNDS = 10
/**
 * A change that is refused so often over one revision is of a row that pulls do not bring. So everything is pulled, and
 * if that does not help, it is given up.
 */
const REFUSALS = 3

/**
 * Sends changes that are noted as owed: those that a pull has joined, and those that the cloud refused because another
 * device was faster. Before the latter a pull brings what the other device wrote.
 */
export async function pushOwed(session: Session, hasJustPulled: boolean): Promise<void> {
  const attempts = new Map<string, number>()
  for (let round = 1; round <= ROUNDS; round++) {
    if ((await listOwed(session)).length === 0) return
    if (round > 1 || !hasJustPulled) await fetchAndApplyRemoteChanges(session)

    const changes: OutgoingChange[] = []
    for (const state of await listOwed(session)) {
      const { table, key, revision } = state
      const attempt = `${recordKey(state)} ${revision}`
      const count = (attempts.get(attempt) ?? 0) + 1
      attempts.set(attempt, count)
      if (count === REFUSALS) forgetPulls(session.syncContext)
      if (count > 2 * REFUSALS) {
        giveUp(session, state, CONFLICT)
        continue
      }
      const isStored = await session.database.table(table).get(key)
      changes.push({ type: isStored ? ChangeType.UPDATE : ChangeType.DELETE, table, key })
    }
    await processLocalChanges(session, changes)
  }
}

async function listOwed(session: Session): Promise<CloudState[]> {
  const owed = await listOwedStates(session.database, tablesOf(session))
  return owed.filter(state => !state.isTooLarge && !session.givenUp.has(recordKey(state)))
}
