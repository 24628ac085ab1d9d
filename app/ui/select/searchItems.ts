import { compareNames } from '@/shared/names/compareNames'
import type { SelectId, SelectItem } from './selectItem'

export interface SearchOptions {
  search: boolean
  allowNew: boolean
  /** Always listed, first. */
  defaultNewOption: SelectItem | null
  showNullValueOptions: boolean
  /** Which entry typed text means when that is more than a part of a label: null for none of them. */
  idMeantBy?: ((query: string) => SelectId | undefined) | null
}

const asName = (text: string) => text.toLowerCase().replaceAll(' ', '-')

/** What typed text offers as an entry of its own; the id keeps the blanks, so that the text can be read back. */
function createItem(query: string, id: SelectId | undefined): SelectItem {
  return { id: id ?? query.toLowerCase(), label: asName(query), new: true }
}

function offersNew(query: string, id: SelectId | undefined, found: SelectItem[]): boolean {
  if (found.some(item => item.id === query || item.id === id)) return false
  return !(found.length === 1 && found[0]?.label === asName(query))
}

/** Names are written with "-" in place of blanks, and both ways of typing find them. */
export function searchItems(items: SelectItem[], query: string, options: SearchOptions): SelectItem[] {
  const first = options.allowNew && options.defaultNewOption
  const listed = (found: SelectItem[]) =>
    options.showNullValueOptions ? found : found.filter(item => item.id !== null)

  const all = first ? [first, ...items] : [...items]
  if (!options.search || !query) return listed(all)

  const meant = options.idMeantBy?.(query)
  const found = all.filter(item => {
    const label = item.label.toLowerCase()
    const isInLabel = label.includes(asName(query)) || label.includes(query.toLowerCase())
    return item === first || isInLabel || item.id === meant
  })
  // Where typed text has to mean something, such as a time, only that is offered.
  const canBeNew = options.allowNew && (!options.idMeantBy || typeof meant === 'number' || typeof meant === 'string')
  if (canBeNew && offersNew(query, meant, found)) found.push(createItem(query, meant))
  return listed(found)
}

/** The place of the entry that Enter shall choose: "Done" means that one also where "Not done" comes first. */
export function indexMeantBy(
  query: string,
  found: SelectItem[],
  { idMeantBy }: Pick<SearchOptions, 'idMeantBy'>,
): number {
  const id = idMeantBy?.(query)
  if (id !== undefined) return found.findIndex(item => item.id !== null && item.id === id)
  const typed = query.toLowerCase()
  const labels = found.map(({ label }) => label.toLowerCase())
  const places = [
    labels.indexOf(typed),
    labels.indexOf(asName(typed)),
    labels.findIndex(label => label.startsWith(typed)),
  ]
  return places.find(place => place >= 0) ?? 0
}

export function sortChosenFirst(items: SelectItem[], chosen: SelectId[]): SelectItem[] {
  const isChosen = new Set(chosen)
  return items.toSorted(
    (a, b) => Number(isChosen.has(b.id)) - Number(isChosen.has(a.id)) || compareNames(a.label, b.label),
  )
}
