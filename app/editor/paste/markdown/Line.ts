import type { Fragment, Node, Schema } from '@tiptap/pm/model'

/**
 * A pasted paragraph. In `text`, one character stands for each link, formula or the like, so that offsets agree with
 * `content`.
 */
export interface Line {
  text: string
  content: Fragment
}

export const taskPattern = /^\s?\[([ xX]?)\]\s/
/** "1986. Then" is no item: a sentence ended with that year. */
export const listItemPattern = /^([ \t]*)(?:[-*+]|\d{1,3}[.)])\s/

export function readTaskLine({ text, content }: Line, { nodes }: Schema): Node | null {
  const box = taskPattern.exec(text)
  if (!box) return null
  return nodes.taskItemContent!.create({ completed: /x/i.test(box[1]!) }, content.cut(box[0].length))
}
