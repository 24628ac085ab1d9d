import { differenceWith, isEqual, isPlainObject, isUndefined, mapValues, omitBy } from 'lodash-es'
import { isSame } from '../../base/Fields'
import type { Fields } from '../../layer/changeLog/recordedChanges'

/**
 * What two devices made of one value: entry by entry, and what either has put on a list or taken off it. Where they
 * contradict each other the first has its way.
 */
export function joinValues(base: unknown, first: unknown, second: unknown): unknown {
  if (isSame(first, second) || isSame(second, base)) return first
  if (isSame(first, base)) return second
  if (isList(first) && isList(second)) return joinLists(isList(base) ? base : [], first, second)
  if (!isObject(first) || !isObject(second)) return first
  const former = isObject(base) ? base : {}
  const joined = mapValues({ ...second, ...first }, (_value, name) =>
    joinValues(former[name], first[name], second[name]),
  )
  return omitBy(joined, isUndefined)
}

/** Both, unless one is in the other. */
export function joinTexts(first: unknown, second: unknown, separator: string): unknown {
  if (typeof first !== 'string' || typeof second !== 'string') return first || second
  if (first.includes(second)) return first
  return second.includes(first) ? second : first + separator + second
}

function joinLists(base: unknown[], first: unknown[], second: unknown[]): unknown[] {
  const removed = differenceWith(base, second, isEqual)
  const added = differenceWith(second, [...base, ...first], isEqual)
  return [...differenceWith(first, removed, isEqual), ...added]
}

function isList(value: unknown): value is unknown[] {
  return Array.isArray(value)
}

function isObject(value: unknown): value is Fields {
  return isPlainObject(value)
}
