import { ChangeType } from '@/shared/records'
import { joinHeaders } from '@/shared/vaultFolder'
import { bodyOf } from '../../base/Fields'
import { differingFields, isNews, isOwnField, isSame, timeOf } from '../services/recordFields'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'
import type { Arrival, Held } from './Arrival'
import { joinTexts, joinValues } from './joinValues'

const STALE_AFTER = 7 * 24 * 3600_000
/** A row's sealed text belongs to its key, so the cloud's counts. */
const sealFields = ['encryptionKey', 'encryptedData']
/** Somebody may still be typing in a page that was saved so shortly before. */
const IN_USE = 10_000

/** Each repeating task that was done on a day is an entry of its own, and so is each line of a front matter. */
const joinedFields = { properties: joinValues, yamlHeader: joinLines }

type Resolution = Pick<Arrival, 'record' | 'loser'> & { owed?: string[] }

/**
 * The conflict rule, for a row that is new to this device. What was changed on one side alone stays; where both changed
 * a field, the record with the later `updatedAt` has its way.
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
  // A text that goes back in time was not written over ours by somebody who saw it, unless a clock is wrong.
  const isContested = changedHere.includes('content') ? isChangedThere('content') : isLater
  const isTextLost = isContested && !isSame(stored['content'], row['content'])
  const isTitleLost = changedHere.includes('title') && isChangedThere('title')
  const hasLost = isTextLost ? !keepsText : !isLater
  const loser = isTextLost || isTitleLost ? (hasLost ? stored : row) : undefined
  return { record, loser, owed: kept.length > 0 ? kept : undefined }
}

/** Whether the record holds a text that no other device has. */
export function hasUnsentText(service: SyncableService, held: Held): boolean {
  return listChangedHere(service, held).includes('content')
}

/** An edit elsewhere brings back what was deleted here, unless the deletion came later or the edit is very old. */
function resolveDeleted({ edit }: Held, row: SyncedRecord, lastPush: number): Resolution {
  const time = timeOf(row.updatedAt)
  if (time > timeOf(edit?.base?.updatedAt) && time + STALE_AFTER > lastPush) return { record: row }
  const isNewText = bodyOf(row, 'content') && !isSame(edit?.base?.['content'], row['content'])
  // The cloud has refused the deletion for this row, so it is to be sent again.
  return isNewText ? keepDeleted(row) : { record: null, owed: [] }
}

/** For a page whose deleter has not seen its text. It goes to the archive, unless it is a day's or in use. */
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

/** Other programs write into the files of each device. */
function joinLines(base: unknown, first: unknown, second: unknown): unknown {
  const [before, ours, theirs] = [base, first, second].map(header => header ?? '')
  const areTexts = typeof before === 'string' && typeof ours === 'string' && typeof theirs === 'string'
  return areTexts ? joinHeaders(before, ours, theirs) || null : first
}
