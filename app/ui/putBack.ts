import type { SortableEvent } from 'sortablejs'

/** A dragged element returns to where Vue left it: the store decides where it is drawn next. */
export function putBack({ from, item, oldIndex = 0 }: SortableEvent): void {
  item.remove()
  from.insertBefore(item, from.children[oldIndex] ?? null)
  // The library swallows the next click, which would be that of this release. None follows, as the pressed element was
  // taken out, and it would be the person's next one.
  document.body.dispatchEvent(new MouseEvent('click'))
}
