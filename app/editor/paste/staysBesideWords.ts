import type { Selection } from '@tiptap/pm/state'

/** Whether words of the line are left beside what takes the place of the selection. */
export function staysBesideWords(selection: Selection): boolean {
  return selection.$from.parentOffset > 0 || staysBeforeWords(selection)
}

/** Whether words of the line follow on it. What is dropped comes to another place than the selection. */
export function staysBeforeWords({ $from, $to }: Selection, $place = $from): boolean {
  const $end = $place.pos === $from.pos ? $to : $place
  return $end.parentOffset < $end.parent.content.size
}
