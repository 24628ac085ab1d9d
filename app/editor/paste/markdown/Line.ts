import type { Fragment, Node, Schema } from '@tiptap/pm/model'

/**
 * A pasted paragraph. In `text`, one character stands for each link, formula or the like, so that offsets agree with
 * `content`.
 */
export interface Line {
  text: string
  content: Fragment
  /** It begins like an item of a list, and is none: see `markOtherNumbers`. */
  isText?: true
}

export const taskPattern = /^\s?\[([ xX]?)\]\s/
/** "1986. Then" is no item: a sentence ended with that year. Nor is "* * *", which parts two texts. */
const listItemPattern = /^([ \t]*)(?:[-*+]|\d{1,3}[.)])\s(?!(?:[-*+]\s)+[-*+]\s*$)/

/** What stands before the words of an item, and the blanks before that. */
export function readMarker({ text, isText }: Line): { marker: string; indent: number; number: number | null } | null {
  const [marker, indent = ''] = (!isText && listItemPattern.exec(text)) || []
  if (marker === undefined) return null
  return { marker, indent: indent.length, number: /\d/.test(marker) ? parseInt(marker, 10) : null }
}

export function readTaskLine({ text, content }: Line, { nodes }: Schema): Node | null {
  const box = taskPattern.exec(text)
  if (!box) return null
  return nodes.taskItemContent!.create({ completed: /x/i.test(box[1]!) }, content.cut(box[0].length))
}
