import { ChangeType } from '@/shared/records'
import { bodyOf, isSame, timeOf } from '../../base/Fields'
import { isInCloud } from '../protocol/cloudStates'
import { differingFields, isOwnField, isWritten } from '../services/recordFields'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'
import type { Arrival, Held } from './Arrival'
import { isContinued, joinChanges, joinPages } from './joinChanges'

const STALE_AFTER = 7 * 24 * 3600_000
/** Milliseconds. Somebody may still be typing in a page that was saved so recently. */
const IN_USE = 10_000

type Resolution = Pick<Arrival, 'record' | 'overwritten'> & { owed?: string[] }

/**
 * Decides what becomes of a record when the cloud has a newer row of it. A field that only one side has changed keeps
 * that change. Of a page's text both changes are joined, and of other fields the one with the later `updatedAt` stays.
 * Example: here the title was changed and a task was ticked; on the phone the icon was changed and a line was added. The
 * result has all four.
 *
 * `owed` are the fields that have to be sent back to the cloud. `overwritten` becomes a version of the page: of a text
 * or title that another replaces, and where both have changed the same words.
 */
export function resolveRow(service: SyncableService, held: Held, row: SyncedRecord, lastPush: number): Resolution {
  const { stored, edit } = held
  if (!stored && edit?.type === ChangeType.DELETE) return resolveDeleted(held, row, lastPush)
  // A backup can bring back what was deleted.
  if (!stored) return held.state.lost ? withoutAddress(row) : { record: row }

  const formerRow = findFormerRow(service, held, row)
  const base = formerRow ?? edit?.base
  const isLater = timeOf(stored.updatedAt) > timeOf(row.updatedAt)
  const isChangedThere = (field: string) => !base || !isSame(base[field], row[field])
  const changedHere = listChangedHere(service, held, formerRow).filter(field => !isSame(stored[field], row[field]))
  const kept = changedHere.filter(field => isLater || !isChangedThere(field))
  const both = base ? changedHere.filter(isChangedThere) : []
  const sides: [SyncedRecord, SyncedRecord] = isLater ? [stored, row] : [row, stored]
  const { joined, hasSameWords } = joinChanges(service, both, base, sides, {
    haveSameLines: mayHaveSameLines(held),
  })

  const record = { ...row }
  for (const field of Object.keys(stored)) if (isOwnField(service, field)) record[field] = stored[field]
  for (const field of kept) record[field] = stored[field]
  if (kept.length > 0 && isLater) record.updatedAt = stored.updatedAt
  Object.assign(record, joined)
  const owed = [...new Set([...kept, ...Object.keys(joined)])].filter(field => !isSame(record[field], row[field]))

  const keepsText = owed.includes('content')
  if (keepsText) record.mdContent = isSame(record['content'], stored['content']) ? stored.mdContent : undefined
  if ('content' in joined) record.updatedAt = new Date().toISOString()

  // Without a base, an older text replaces ours only if its writer never saw ours, or if a clock is wrong.
  const isChosen = changedHere.includes('content') ? !base : isLater && !held.state.row
  const isTextLost = 'content' in joined ? hasSameWords : isChosen && !isSame(stored['content'], row['content'])
  const isTitleLost = changedHere.includes('title') && isChangedThere('title')
  const hasLost = isTextLost ? !keepsText : !isLater
  const overwritten = isTextLost || isTitleLost ? (hasLost ? stored : row) : undefined
  return { record, overwritten, owed: owed.length > 0 ? owed : undefined }
}

/**
 * The row on which both changes are based. That is the last one that this device knows, or a later text that the others may
 * have had, if this row holds what was changed in that: one that was sent, or the one that was last changed here. Its text
 * tells, since others may have changed the rest again.
 */
function findFormerRow(
  service: SyncableService,
  { cloudRow, sentRows = [], edit }: Held,
  row: SyncedRecord,
): SyncedRecord | undefined {
  const isFormer = (sentRow: SyncedRecord) => {
    const changes = differingFields(cloudRow ?? {}, sentRow).filter(field => isWritten(service, field))
    const isHeld = (field: string) => isSame(row[field], sentRow[field])
    if (!changes.includes('content')) return changes.every(isHeld)
    return isHeld('content') || isContinued(cloudRow?.['content'], sentRow['content'], row['content'])
  }
  const [latest, ...earlier] = sentRows.filter(isFormer)
  if (!latest) {
    const changed = cloudRow && edit?.base && timeOf(edit.base.updatedAt) > timeOf(cloudRow.updatedAt) && edit.base
    if (changed && isFormer(changed)) return { ...cloudRow, content: changed['content'] }
    return cloudRow ?? (sentRows.length > 0 ? { id: row.id } : undefined)
  }
  return earlier.reduce(
    (known, { content }) => ({ ...known, content: joinPages(null, known['content'], content) }),
    latest,
  )
}

/**
 * Whether both sides may have got lines that the base lacks: each device joins the pages of a day by itself, and others
 * may have what the cloud has taken without an answer, or has lost, or of a page that both have kept after its deletion.
 */
function mayHaveSameLines({ state, cloudRow, sentRows = [] }: Held): boolean {
  return Boolean(state.hasJoinedDay || state.lost) || !isInCloud(state) || !cloudRow || sentRows.length > 0
}

/** Whether the record holds a text or has a name that no other device has. */
export function hasUnsentWords(service: SyncableService, held: Held): boolean {
  const changed = listChangedHere(service, held, held.cloudRow)
  return ['content', 'title'].some(field => changed.includes(field))
}

/**
 * For a record that was deleted here and changed elsewhere. The change wins if it is newer than the record that was
 * deleted here, and not over a week old: whoever deleted it had not seen the change.
 */
function resolveDeleted({ edit }: Held, row: SyncedRecord, lastPush: number): Resolution {
  const time = timeOf(row.updatedAt)
  if (time > timeOf(edit?.base?.updatedAt) && time + STALE_AFTER > lastPush) return withoutAddress(row)
  const isNewText = bodyOf(row, 'content') && !isSame(edit?.base?.['content'], row['content'])
  // The cloud refused the deletion because of this row, so it is sent again.
  return isNewText ? keepDeleted(row) : { record: null, owed: [] }
}

function withoutAddress(row: SyncedRecord): Resolution {
  return row['sharingUuid'] ? { record: { ...row, sharingUuid: null }, owed: ['sharingUuid'] } : { record: row }
}

/**
 * Keeps a page whose text or name the deleting device had never seen. It goes to the archive, unless it is a day's page
 * or in use.
 */
export function keepDeleted(page: SyncedRecord): Required<Pick<Resolution, 'record' | 'owed'>> {
  const stays = Boolean(page['dailyDoc']) || Math.abs(Date.now() - timeOf(page.updatedAt)) < IN_USE
  const changes = {
    sharingUuid: null,
    ...(!stays && { archived: true, projectId: null }),
  }
  return { record: { ...page, ...changes }, owed: Object.keys(changes) }
}

function listChangedHere(
  service: SyncableService,
  { stored, state, edit }: Held,
  formerRow: SyncedRecord | undefined,
): string[] {
  const isNeverSent = typeof state.revision !== 'number' || edit?.type === ChangeType.CREATE
  const fields = isNeverSent ? differingFields(stored ?? {}, {}) : [...(edit?.fields ?? []), ...(state.owed ?? [])]
  const isSent = (field: string) => formerRow && isSame(stored?.[field], formerRow[field])
  return [...new Set(fields)].filter(field => isWritten(service, field) && !isSent(field))
}
