import type { Node } from '@tiptap/pm/model'

/** The part of a page in which it differs from its former state. It is empty where nothing does. */
export function changedPart({ content }: Node, after: Node): { from: number; to: number } {
  const from = content.findDiffStart(after.content) ?? 0
  return { from, to: Math.max(from, content.findDiffEnd(after.content)?.b ?? 0) }
}
