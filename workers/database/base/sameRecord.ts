import { maxBy } from 'lodash-es'
import { areStrange, readFileIdTime } from '@/shared/vaultFolder'
import { birthOf, byBirth } from './byBirth'
import { bodyOf, fieldOf, isSame, timeOf, type CommonFields } from './Fields'
import { hasOwnTime } from './hasOwnTime'
import { isAlike, linesOf } from './isAlike'

/**
 * One thing can have two records. Another program may mirror the folder of this device to another one, and there a file is
 * often earlier than the row of its page, so it becomes a page of its own. Or two devices make the same folder before they
 * hear of each other. Here it is decided whether two records are one, and whose a file is. Nobody else weighs names, times
 * and texts for that. What happens in the world in each case stands in `sameRecord.test.ts`.
 */

/** Milliseconds. By then other devices have heard of a record, and other programs have brought its file. */
export const UNTIL_KNOWN = 3600_000

/** What two records have in common that may be one. */
export type Meeting =
  /** They have the same path, or would get it. */
  | 'path'
  /** One comes to where the other lay until lately. Somebody may have given the free name to a new page. */
  | 'formerPath'
  /** Both had this time of change. By now each can have any name and place. */
  | { time: number }

export function isSameRecord(one: CommonFields, other: CommonFields, met: Meeting): boolean {
  if (one.id === other.id) return false
  if (typeof met === 'object') return beganAsOne(one, other, met.time)
  const [first, later] = [one, other].sort(byBirth) as [CommonFields, CommonFields]
  const foundAt = readFileIdTime(later.id)
  if (foundAt === null) return hasSameFile(first, later)

  const [text, laterText] = [textOf(first), textOf(later)]
  if (text === laterText || isAlike(text, laterText)) return true
  // There can be two pages of one path that are not the same, for example of "Trip.md" and "Trip.markdown". So the file has
  // to have come soon after a page that was made in velnor. One that was last changed before the page was made is not its own.
  const isSoonAfter = readFileIdTime(first.id) === null && foundAt - birthOf(first) < UNTIL_KNOWN
  const isFromBefore = text !== '' && timeOf(later.createdAt) < timeOf(first.createdAt)
  return isSoonAfter && !isFromBefore && !areStrange(text, laterText) && (met === 'path' || sharesLine(first, later))
}

/**
 * Whether two pages that had one modification time were made from one file. A copy that somebody makes beside that begins
 * later than the file had its time, and a program that writes many files gives several one time.
 */
function beganAsOne(one: CommonFields, other: CommonFields, time: number): boolean {
  const copy = maxBy([one, other], ({ id }) => readFileIdTime(id) ?? 0)!
  if (readFileIdTime(copy.id) === null || timeOf(copy.createdAt) > time) return false
  const isBlank = [one, other].some(record => linesOf(textOf(record)).length === 0)
  return isBlank || isSame(fieldOf(one, 'title'), fieldOf(other, 'title')) || sharesLine(one, other)
}

/**
 * Two pages that were made in velnor are one when another program has joined them: both have the text of one file, and its
 * time.
 */
function hasSameFile(...pages: [CommonFields, CommonFields]): boolean {
  const [lines, others] = pages.map(linesWithWords) as [string[], string[]]
  return lines.length > 0 && isSame(lines, others) && isSame(pages[0].updatedAt, pages[1].updatedAt)
}

/**
 * Whether two folders of one place have one name because the devices that made them had not heard of each other. A second
 * one that is made on purpose has a higher number, but not from older versions: where one was known when the other came
 * (`isKnown`), both have to be of one hour. What is made in a published one is public, so that stays by itself.
 */
export function isSameFolder(one: CommonFields, other: CommonFields, isKnown = false): boolean {
  const isAlone = [one, other].some(folder => !fieldOf(folder, 'name') || fieldOf(folder, 'sharingUuid'))
  if (isAlone || (isKnown && Math.abs(birthOf(one) - birthOf(other)) >= UNTIL_KNOWN)) return false
  return ['name', 'type', 'fileNumber'].every(field => isSame(fieldOf(one, field), fieldOf(other, field)))
}

/**
 * Whether two images of one page or place can be one. Then their bytes tell. An image file keeps the time at which its image
 * was made, and so does an image that is made from it. Many programs write several pictures at a time, also such as
 * "Trip/lake.png" and "Home/lake.png". So neither time nor name is enough: each can have got another name, too, before either
 * device heard of the other image.
 */
export function mayBeSameImage(one: CommonFields, other: CommonFields, areNamesakes: boolean): boolean {
  const isMadeFrom = (copy: CommonFields, image: CommonFields) =>
    readFileIdTime(copy.id) !== null && timesOf(image).includes(timeOf(copy.createdAt))
  const isRenamed = ({ createdAt, updatedAt }: CommonFields) => !isSame(createdAt, updatedAt)
  return (isMadeFrom(one, other) || isMadeFrom(other, one)) && (areNamesakes || isRenamed(one) || isRenamed(other))
}

/** The times that the file of an image can have: one that is written again after its image was renamed has that of then. */
export function timesOf({ createdAt, updatedAt }: CommonFields): number[] {
  return [createdAt, updatedAt].map(timeOf)
}

/** Whether two images were made from one file, as its time tells. */
export function haveSameFileTime(one: CommonFields, other: CommonFields): boolean {
  return isSame(one.createdAt, other.createdAt) && hasOwnTime(timeOf(one.createdAt))
}

/**
 * Whether a text that shows one image means another one, which is stored. Another program may bring a text from before a
 * picture was renamed here. Its file has gone (`isThere`), or comes back for a moment; then 'unknown' says that the bytes
 * have to tell. A text that shows both images (`isBeside`) has a copy.
 */
export function isFormerImage(
  shown: CommonFields,
  stored: CommonFields,
  { met, isThere, isBeside }: { met: 'formerPath' | 'time'; isThere: boolean; isBeside: boolean },
): 'same' | 'other' | 'unknown' {
  if (!isThere) return 'same'
  if (met === 'formerPath') return 'unknown'
  const isOfOnePage = isSame(fieldOf(shown, 'entityId'), fieldOf(stored, 'entityId'))
  return isOfOnePage && !isBeside && haveSameFileTime(shown, stored) ? 'unknown' : 'other'
}

/** A file that another program has put where that of a page lies, or lay until lately. */
interface BroughtFile {
  /** Its markdown. */
  text: string
  /** The page that had the time of the file lately. */
  holderId?: string
}

/**
 * Whether the file is that of the page. Where nothing but a strange text speaks against it, that is 'unknown': the page to
 * which it belongs may be yet to come from the cloud. So may one to which somebody has given a free name.
 */
export function isFileOf(
  { id, mdContent = '' }: CommonFields,
  { text, holderId }: BroughtFile,
  met: 'path' | 'formerPath',
): 'same' | 'other' | 'unknown' {
  if (holderId === id) return 'same'
  if (met === 'formerPath') return isAlike(text, mdContent) ? 'same' : 'other'
  if (holderId !== undefined) return 'other'
  return areStrange(text, mdContent) ? 'unknown' : 'same'
}

/** Two pages without words have nothing that speaks against it. */
function sharesLine(one: CommonFields, other: CommonFields): boolean {
  const [lines, others] = [linesWithWords(one), linesWithWords(other)]
  const known = new Set(others)
  return lines.length + others.length === 0 || lines.some(line => known.has(line))
}

/** Many lists and pages end with an empty line. */
function linesWithWords(record: CommonFields): string[] {
  return linesOf(textOf(record)).filter(line => /<im/.test(line) || line.replace(/<[^<>]*>/g, '').trim() !== '')
}

function textOf(record: CommonFields): string {
  return bodyOf(record, 'content')
}
