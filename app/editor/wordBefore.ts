import type { ResolvedPos } from '@tiptap/pm/model'

/** What stands before this place without a blank. A mention or formula separates words like one. */
export function wordBefore({ parent, parentOffset }: ResolvedPos): string {
  return parent.textBetween(0, parentOffset, null, ' ').split(/\s/).at(-1)!
}
