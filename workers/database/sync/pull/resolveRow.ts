import { ChangeType } from '@/shared/records'
import { joinHeaders } from '@/shared/vaultFolder'
import { bodyOf } from '../../base/Fields'
import { differingFields, isNews, isOwnField, isSame, timeOf } from '../services/recordFields'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'
import type { Arrival, Held } from './Arrival'
import { joinTexts, joinValues } from './joinValues'

const STALE_AFTER = 7 * 24 * 3600_000
/** These two belong together, so both come from the cloud's row. */
const sealFields = ['encryptionKey', 'encryptedData']
/** Milliseconds. Somebody may still be typing in a page that was saved so recently. */
const IN_USE = 10_000

/**
 * Fields that hold many values, such as the repeating tasks that were done on a day. Changes of both devices are
 * joined.
 */
const joinedFields = { properties: joinValues, yamlHeader: joinLines }

type Resolution = Pick<Arrival, 'record' | 'overwritten'> & { owed?: string[] }

/**
 * Decides what becomes of a record when the cloud has a newer row of it. A field that only one side has changed keeps
 * that change. Where both have changed it, the record with the later `updatedAt` wins. Example: the title was changed
 * here and the icon on the phone: the result has both. If both changed the text, the older one is answered as
 * `overwritten`, and becomes a version of the page. `owed` are the fields that have to be sent back to the cloud.
 */
export function resolveRow(service: SyncableService, held: Held, row: SyncedRecord, lastPush: number): Resolution {
  const { stored, edit } = held
  if (!stored) return edit?.type === ChangeType.DELETE ? resolveDeleted(held, row, lastPush) : { record: row }

  const isLater = timeOf(stored.updatedAt) > timeOf(row.updatedAt)
  const isChangedThere = (field: string) => !edit?.base || !isSame(edit.base[field], row[field])
  const changedHere = listChangedHere(service, held).filter(field => !isSame(stored[field], row[field]))
  const kept = changedHere.filter(field => isLater || !isChangedThere(field))

  const record = { ...row }
  for (const field of Object.keys(stored)) if (isOwnField(service, field)) record[field] = stored[field]
  for (const field of kept) record[field] = stored[field]
  if (kept.length > 0 && isLater) record.updatedAt = stored.updatedAt
  for (const [field, join] of Object.entries(joinedFields)) {
    if (!edit?.base || !changedHere.includes(field) || !isChangedThere(field)) continue
    const [first, second] = isLater ? [stored, row] : [row, stored]
    record[field] = join(edit.base[field], first[field], second[field])
    if (!isLater && !isSame(record[field], row[field])) kept.push(field)
  }
  for (const [field, separator] of Object.entries(service.joinedTexts ?? {})) {
    if (!edit?.base || !changedHere.includes(field) || !isChangedThere(field)) continue
    const [first, second] = isLater ? [stored, row] : [row, stored]
    record[field] = joinTexts(first[field], second[field], separator)
    if (!isLater && record[field] !== row[field]) kept.push(field)
  }

  const keepsText = kept.includes('content')
  if (keepsText) record.mdContent = stored.mdContent
  // An older text replaces ours only if its writer never saw ours, or if a clock is wrong. Either way ours is kept.
  const isContested = changedHere.includes('content') ? isChangedThere('content') : isLater
  const isTextLost = isContested && !isSame(stored['content'], row['content'])
  const isTitleLost = changedHere.includes('title') && isChangedThere('title')
  const hasLost = isTextLost ? !keepsText : !isLater
  const overwritten = isTextLost || isTitleLost ? (hasLost ? stored : row) : undefined
  return { record, overwritten, owed: kept.length > 0 ? kept : undefined }
}

/** Whether the record holds a text that no other device has. */
export function hasUnsentText(service: SyncableService, held: Held): boolean {
  return listChangedHere(service, held).includes('content')
}

/**
 * For a record that was deleted here and changed elsewhere. The change wins if it is newer than the record that was
 * deleted here, and not over a week old: whoever deleted it had not seen the change.
 */
function resolveDeleted({ edit }: Held, row: SyncedRecord, lastPush: number): Resolution {
  const time = timeOf(row.updatedAt)
  if (time > timeOf(edit?.base?.updatedAt) && time + STALE_AFTER > lastPush) return { record: row }
  const isNewText = bodyOf(row, 'content') && !isSame(edit?.base?.['content'], row['content'])
  // The cloud refused the deletion because of this row, so it is sent again.
  return isNewText ? keepDeleted(row) : { record: null, owed: [] }
}

/**
 * Keeps a page whose text the deleting device had never seen. It goes to the archive, unless it is a day's page or in
 * use.
 */
export function keepDeleted(page: SyncedRecord): Required<Pick<Resolution, 'record' | 'owed'>> {
  const stays = Boolean(page['dailyDoc']) || Math.abs(Date.now() - timeOf(page.updatedAt)) < IN_USE
  const changes = { sharingUuid: null, ...(!stays && { archived: true, projectId: null }) }
  return { record: { ...page, ...changes }, owed: Object.keys(changes) }
}

function listChangedHere(service: SyncableService, { stored, state, edit }: Held): string[] {
  const isNeverSent = typeof state.revision !== 'number' || edit?.type === ChangeType.CREATE
  const fields = isNeverSent ? differingFields(stored ?? {}, {}) : [...(edit?.fields ?? []), ...(state.owed ?? [])]
  return [...new Set(fields)].filter(field => isNews(service, field) && !sealFields.includes(field))
}

/** Joins front matter, into which other programs may have written on either device. */
function joinLines(base: unknown, first: unknown, second: unknown): unknown {
  const [before, ours, theirs] = [base, first, second].map(header => header ?? '')
  const areTexts = typeof before === 'string' && typeof ours === 'string' && typeof theirs === 'string'
  return areTexts ? joinHeaders(before, ours, theirs) || null : first
}
