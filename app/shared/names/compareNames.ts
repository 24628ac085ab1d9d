/** As people count: "Page 9" comes before "Page 10". */
export const compareNames = new Intl.Collator(undefined, { numeric: true }).compare

interface Titled {
  id: string
  title: string
}

/** Pages of one title have an order too, which is the same after each start. */
export function compareTitles(a: Titled, b: Titled): number {
  return compareNames(a.title, b.title) || (a.id < b.id ? -1 : a.id > b.id ? 1 : 0)
}
