import type { Node, Schema } from '@tiptap/pm/model'

/** One for each line, also for the empty ones. */
export function toParagraphs(text: string, schema: Schema): Node[] {
  const { paragraph } = schema.nodes
  return text.split(/\r\n?|\n/).map(line => paragraph!.create(null, line ? schema.text(line) : null))
}
