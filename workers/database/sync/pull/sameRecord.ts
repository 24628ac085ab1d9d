import { maxBy } from 'lodash-es'
import { areStrange, readFileIdTime } from '@/shared/vaultFolder'
import { bodyOf } from '../../base/Fields'
import { isAlike, linesOf } from '../../base/isAlike'
import { isSame, timeOf } from '../services/recordFields'
import type { SyncedRecord } from '../services/SyncableService'
import { birthOf, byBirth } from './byBirth'

/** Milliseconds. */
export const HOUR = 3600_000

/**
 * Whether one of two records that had this time began with the file of the other. A copy that somebody makes beside a file
 * begins later, and a program that writes many files gives several one time.
 */
export function beganAsOne(row: SyncedRecord, holder: SyncedRecord, time: number): boolean {
  const copy = maxBy([row, holder], ({ id }) => readFileIdTime(id) ?? 0)!
  if (readFileIdTime(copy.id) === null || timeOf(copy.createdAt) > time) return false
  const isBlank = [row, holder].some(record => linesOf(bodyOf(record, 'content')).length === 0)
  return isBlank || isSame(row['title'], holder['title']) || sharesLine(row, holder, hasWords)
}

/** Many lists and pages end with an empty line. */
function hasWords(line: string): boolean {
  return /<im/.test(line) || line.replace(/<[^<>]*>/g, '').trim() !== ''
}

/** Somebody may have given the free name to a new page. */
export function sharesLine(row: SyncedRecord, holder: SyncedRecord, counts = (_line: string) => true): boolean {
  const [lines, others] = [row, holder].map(record => linesOf(bodyOf(record, 'content')).filter(counts)) as [
    string[],
    string[],
  ]
  const known = new Set(others)
  return lines.length + others.length === 0 || lines.some(line => known.has(line))
}

/**
 * Whether two folders of one place have one name because the devices that made them had not heard of each other. A second
 * one that is made on purpose has a higher number. What lies in a published one is published, so that stays by itself.
 */
export function isSameFolder(row: SyncedRecord, holder: SyncedRecord): boolean {
  const isAlone = [row, holder].some(folder => !folder['name'] || folder['sharingUuid'])
  return !isAlone && ['name', 'type', 'fileNumber'].every(field => isSame(row[field], holder[field]))
}

/**
 * Whether the later of two records with the same place was made from the file of the other. There can be two such pages
 * that are not the same, for example of "Trip.md" and "Trip.markdown". So it has to have come soon after a page that was
 * made in velnor, or to say much the same.
 */
export function isTwin(row: SyncedRecord, holder: SyncedRecord): boolean {
  if (row.id === holder.id) return false
  const [first, later] = [row, holder].sort(byBirth) as [SyncedRecord, SyncedRecord]
  const foundAt = readFileIdTime(later.id)
  if (foundAt === null) return hasSameFile(first, later)
  const [text, laterText] = [first, later].map(record => bodyOf(record, 'content')) as [string, string]
  // The file of a page has a time that the page had, so none from before it was made.
  const isOther = areStrange(text, laterText) || (text !== '' && timeOf(later.createdAt) < timeOf(first.createdAt))
  const isSoonAfter = readFileIdTime(first.id) === null && foundAt - birthOf(first) < HOUR && !isOther
  return isSoonAfter || text === laterText || isAlike(text, laterText)
}

/**
 * Two pages that were made in velnor are one when another program has joined them: both have the text of one file, and its
 * time.
 */
function hasSameFile(...pages: [SyncedRecord, SyncedRecord]): boolean {
  const [lines, others] = pages.map(page => linesOf(bodyOf(page, 'content')).filter(hasWords)) as [string[], string[]]
  return lines.length > 0 && isSame(lines, others) && isSame(pages[0].updatedAt, pages[1].updatedAt)
}
