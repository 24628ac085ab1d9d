type Comparable = string | number | Date

export function compareValues<Value extends Comparable>(a: Value, b: Value): -1 | 0 | 1 {
  if (a < b) return -1
  return a > b ? 1 : 0
}

/** The element for which `compare` gives 0, or null. */
export function binarySearch<Element, Target>(
  sorted: readonly Element[],
  target: Target,
  compare: (element: Element, target: Target) => number = compareValues as never,
): Element | null {
  let low = 0
  let high = sorted.length - 1
  while (low <= high) {
    const middle = Math.floor((low + high) / 2)
    const element = sorted[middle] as Element
    const order = compare(element, target)
    if (order === 0) return element
    if (order < 0) low = middle + 1
    else high = middle - 1
  }
  return null
}

/** The indexed field and `index` both hold the field's text, last character first. */
export type ReversedIndexEntry<Entity, Field extends string = 'index'> = Record<Field | 'index', string> & {
  id: string
  entity: Entity
}

/** Finds records by how a text of theirs ends: search the reversed ending with `comparePrefix`. */
export function buildReversedIndex<Entity extends { id: string }, Field extends keyof Entity & string>(
  records: readonly Entity[],
  field: Field = 'index' as Field,
): ReversedIndexEntry<Entity, Field>[] {
  return records
    .filter(record => record[field])
    .map(entity => {
      const index = reverseText(String(entity[field]))
      return { id: entity.id, [field]: index, index, entity } as ReversedIndexEntry<Entity, Field>
    })
    .sort((a, b) => compareValues<string>(a.index, b.index))
}

export function comparePrefix(entry: { index: string }, key: string): -1 | 0 | 1 {
  return compareValues(entry.index.slice(0, key.length), key)
}

export function reverseText(text: string): string {
  return [...text].reverse().join('')
}

/** The elements by the value of one of their fields; of equal ones the last. */
export function keyBy<Element, Field extends keyof Element>(
  elements: readonly Element[],
  field: Field,
): Record<string, Element> {
  return Object.fromEntries(elements.map(element => [String(element[field]), element]))
}
