import { idsOf, type SelectItem, type SelectValue } from '@/ui/select/selectItem'

/** A folder that was deleted since it was chosen stays in sight, and can be taken out. A label is its own name. */
export function withGoneItems(items: readonly SelectItem[], chosen: SelectValue): SelectItem[] {
  const gone = idsOf(chosen).filter(id => !items.some(item => item.id === id))
  return [...items, ...gone.map(id => ({ id, label: String(id).startsWith('#') ? String(id) : 'Deleted' }))]
}
