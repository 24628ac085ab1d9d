export type NestedValues = Record<string, unknown>

const isNested = (value: unknown): value is NestedValues =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** The value behind a dotted key, such as "platformOptions.windowsTray". */
export function getNested(values: NestedValues, key: string): unknown {
  let found: unknown = values
  for (const part of key.split('.')) {
    if (!isNested(found) || !Object.hasOwn(found, part)) return undefined
    found = found[part]
  }
  return found
}

/** Whatever stands in the way of a deeper key gives way to it. */
export function setNested(values: NestedValues, key: string, value: unknown): void {
  const parts = key.split('.')
  const last = parts.pop()!
  let parent = values
  for (const part of parts) {
    const next = Object.hasOwn(parent, part) ? parent[part] : undefined
    parent = isNested(next) ? next : (parent[part] = {})
  }
  parent[last] = value
}

export function deleteNested(values: NestedValues, key: string): void {
  const end = key.lastIndexOf('.')
  const parent = end === -1 ? values : getNested(values, key.slice(0, end))
  if (isNested(parent)) delete parent[key.slice(end + 1)]
}
