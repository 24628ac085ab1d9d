import { bodyOf } from '../../base/Fields'
import type { CloudState } from '../protocol/cloudStates'
import type { Session } from '../protocol/Session'
import { openRecords } from '../services/recordFields'
import type { LocalChange, SyncableService } from '../services/SyncableService'

/** The person is told once, by name, and not again when the record changes and is still too large. */
export async function refuseForSize(
  { vaultId, tooLarge }: Pick<Session, 'vaultId' | 'tooLarge'>,
  service: SyncableService,
  { obj }: LocalChange,
  { isTooLarge }: CloudState,
): Promise<void> {
  if (isTooLarge || !obj) return
  const [record = obj] = await openRecords(service, vaultId, [obj])
  tooLarge.push(bodyOf(record, 'name') || bodyOf(record, 'title') || 'Untitled')
}

/** Tells the person in one notice which pages and images are too large. */
export function tellTooLarge({ context, tooLarge }: Session): void {
  const names = tooLarge.splice(0)
  if (names.length === 0) return
  const listed = names.slice(0, 3).map(name => `“${name}”`)
  if (names.length > listed.length) listed.push(`${names.length - listed.length} more`)
  const message = `Too large to be synced: ${listed.join(', ')}. What is larger than 8 MB stays on this device alone.`
  context.emit('toast', 'message', { message })
}
