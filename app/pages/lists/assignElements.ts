/** Chooses which element draws which row. Elements of rows that have left go to rows that have come. */
export function assignElements(keys: string[], before: ReadonlyMap<string, number> = new Map()): Map<string, number> {
  const taken = new Set(keys.map(key => before.get(key)))
  let free = 0
  const takeFree = () => {
    while (taken.has(free)) free++
    return free++
  }
  return new Map(keys.map(key => [key, before.get(key) ?? takeFree()]))
}
