import type { SelectId, SelectItem } from './selectItem'

export interface SearchOptions {
  search: boolean
  allowNew: boolean
  /** Always listed, first. */
  defaultNewOption: SelectItem | null
  showNullValueOptions: boolean
  /** What else finds an entry than a part of its label. */
  finds?: ((query: string, item: SelectItem) => boolean) | null
}

const asName = (text: string) => text.toLowerCase().replaceAll(' ', '-')

/** What typed text offers as an entry of its own; the id keeps the blanks, so that the text can be read back. */
function createItem(query: string): SelectItem {
  return { id: query.toLowerCase(), label: asName(query), new: true }
}

function offersNew(query: string, found: SelectItem[]): boolean {
  if (found.some(item => item.id === query)) return false
  return !(found.length === 1 && found[0]?.label === asName(query))
}

/** Names are written with "-" in place of blanks, and both ways of typing find them. */
export function searchItems(items: SelectItem[], query: string, options: SearchOptions): SelectItem[] {
  const first = options.allowNew && options.defaultNewOption
  const listed = (found: SelectItem[]) =>
    options.showNullValueOptions ? found : found.filter(item => item.id !== null)

  const all = first ? [first, ...items] : [...items]
  if (!options.search || !query) return listed(all)

  const found = all.filter(item => {
    const label = item.label.toLowerCase()
    const isInLabel = label.includes(asName(query)) || label.includes(query.toLowerCase())
    return item === first || isInLabel || options.finds?.(query, item)
  })
  if (options.allowNew && offersNew(query, found)) found.push(createItem(query))
  return listed(found)
}

export function sortChosenFirst(items: SelectItem[], chosen: SelectId[]): SelectItem[] {
  const isChosen = new Set(chosen)
  return items.toSorted(
    (a, b) => Number(isChosen.has(b.id)) - Number(isChosen.has(a.id)) || a.label.localeCompare(b.label),
  )
}
