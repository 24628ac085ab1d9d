/** Some fields of a record, and the id that tells which record they belong to. */
export type Change<Row extends { id: string }> = Partial<Row> & { id: string }

/** Actions that serve the bus and screens alike take one or many. */
export function asList<Item>(items: Item | readonly Item[]): readonly Item[] {
  return Array.isArray(items) ? (items as readonly Item[]) : [items as Item]
}
