import type { Selection } from '@tiptap/pm/state'

/** Whether words of the line are left beside what takes the place of the selection. */
export function staysBesideWords({ $from, $to }: Selection): boolean {
  return $from.parentOffset > 0 || $to.parentOffset < $to.parent.content.size
}
