import type { Node, Schema } from '@tiptap/pm/model'

/** Makes a paragraph of each line, including the empty ones. */
export function toParagraphs(text: string, schema: Schema): Node[] {
  const { paragraph } = schema.nodes
  return text.split(/\r\n?|\n/).map(line => paragraph!.create(null, line ? schema.text(line) : null))
}
