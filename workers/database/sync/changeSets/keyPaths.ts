import type { Fields } from '../../layer/changeLog/recordedChanges'

/** Through these a path would lead out of the record and into what all objects share. */
const forbiddenKeys = new Set(['__proto__', 'constructor', 'prototype'])

/** A copy of the record with each key path ("properties.color") set. */
export function withKeyPaths(record: Fields, mods: Fields): Fields {
  return Object.entries(mods).reduce((result, [path, value]) => withValue(result, path.split('.'), value), record)
}

function withValue(holder: unknown, [key = '', ...rest]: string[], value: unknown): Fields {
  if (forbiddenKeys.has(key)) throw new Error(`A key path must not lead through "${key}"`)
  const copy = (Array.isArray(holder) ? [...(holder as unknown[])] : { ...(isObject(holder) && holder) }) as Fields
  copy[key] = rest.length > 0 ? withValue(copy[key], rest, value) : value
  return copy
}

function isObject(value: unknown): value is object {
  return typeof value === 'object' && value !== null
}
