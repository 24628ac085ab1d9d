import type { Node } from '@tiptap/pm/model'

/** Whether any of it is code, or belongs to a link: then it does not mean what it would mean in a sentence. */
export function isQuoted(doc: Node, from: number, to: number): boolean {
  const { code, link } = doc.type.schema.marks
  return [code, link].some(type => type && doc.rangeHasMark(from, to, type))
}
