import { holdsAdditions } from '@/shared/pageHtml/merge/holdsAdditions'
import { joinContent } from '@/shared/pageHtml/merge/joinContent'
import type { MergeOptions } from '@/shared/pageHtml/merge/mergeBlocks'
import { mergeContent } from '@/shared/pageHtml/merge/mergeContent'
import { joinHeaders } from '@/shared/vaultFolder'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'
import { joinTexts, joinValues } from './joinValues'

type Join = (base: unknown, first: unknown, second: unknown, options: MergeOptions) => unknown

/**
 * The text of a page, and fields that hold many values, such as the repeating tasks that were done on a day. Their names
 * mean the same in every table.
 */
const joins: Partial<Record<string, Join>> = {
  content: joinPages,
  properties: joinValues,
  yamlHeader: joinLines,
  // Nobody makes public what another device has just made private.
  sharingUuid: (_base, first, second) => (first && second ? first : null),
}

/**
 * Of fields that both sides have changed, those in which both changes can stay. `hasSameWords` tells that some words of
 * a page were changed on both sides.
 */
export function joinChanges(
  { joinedTexts = {} }: SyncableService,
  fields: readonly string[],
  base: SyncedRecord | undefined,
  [first, second]: [later: SyncedRecord, earlier: SyncedRecord],
  how: Pick<MergeOptions, 'haveSameLines'> = {},
): { joined: Partial<SyncedRecord>; hasSameWords: boolean } {
  const joined: Partial<SyncedRecord> = {}
  let hasSameWords = false
  const options = { ...how, onSameWords: () => (hasSameWords = true) }
  for (const field of fields) {
    const [separator, join] = [joinedTexts[field], joins[field]]
    if (separator) joined[field] = joinTexts(first[field], second[field], separator)
    else if (join) joined[field] = join(base?.[field], first[field], second[field], options)
  }
  return { joined, hasSameWords }
}

/**
 * Where the text from which both began is not known, all that either side has stays. The order does not depend on the
 * device: two may join the same texts before they hear of each other.
 */
export function joinPages(base: unknown, first: unknown, second: unknown, options: MergeOptions = {}): unknown {
  const areTexts = typeof first === 'string' && typeof second === 'string'
  if (typeof base === 'string' || !areTexts) return mergeTexts(base, first, second, options)
  options.onSameWords?.()
  const [one, other] = [first, second].sort() as [string, string]
  return joinContent(one, other)
}

/** Whether others have gone on from a text that was sent (`former`): what was changed in it is in theirs. */
export function isContinued(base: unknown, former: unknown, text: unknown): boolean {
  if (joinPages(base, former, text, { haveSameLines: true }) === text) return true
  const [before = '', sent, present] = [base ?? undefined, former, text]
  const areTexts = typeof before === 'string' && typeof sent === 'string' && typeof present === 'string'
  return areTexts && holdsAdditions(present, before, sent)
}

function mergeTexts(base: unknown, first: unknown, second: unknown, options: MergeOptions): unknown {
  if (typeof first !== 'string' || typeof second !== 'string') return first
  return mergeContent(typeof base === 'string' ? base : '', first, second, options)
}

/** Joins front matter, into which other programs may have written on either device. */
function joinLines(base: unknown, first: unknown, second: unknown): unknown {
  const [before, ours, theirs] = [base, first, second].map(header => header ?? '')
  const areTexts = typeof before === 'string' && typeof ours === 'string' && typeof theirs === 'string'
  return areTexts ? joinHeaders(before, ours, theirs) || null : first
}
