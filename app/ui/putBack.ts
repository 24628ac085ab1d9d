import type { SortableEvent } from 'sortablejs'

/** A dragged element returns to where Vue left it: the store decides where it is drawn next. */
export function putBack({ from, item, oldIndex = 0 }: SortableEvent): void {
  item.remove()
  from.insertBefore(item, from.children[oldIndex] ?? null)
}
