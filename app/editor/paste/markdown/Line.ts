import type { Fragment, Node, Schema } from '@tiptap/pm/model'

/** A pasted paragraph. In its text one sign stands for everything that is no text, so that places agree. */
export interface Line {
  text: string
  content: Fragment
}

export const taskPattern = /^\s?\[([ xX]?)\]\s/
export const listItemPattern = /^([ \t]*)(?:[-*+]|\d{1,9}[.)])\s/

export function readTaskLine({ text, content }: Line, { nodes }: Schema): Node | null {
  const box = taskPattern.exec(text)
  if (!box) return null
  return nodes.taskItemContent!.create({ completed: /x/i.test(box[1]!) }, content.cut(box[0].length))
}
