import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { plainPageWords } from '@/entities/page/plainPageWords'
import { writePageHtml } from '@/shared/pageHtml'
import type { PageHtml } from '@/shared/records'

const LONGEST_TITLE = 60
const titled = ['heading', 'paragraph', 'bulletList', 'orderedList', 'table']

/** The selection as title and text of a new page. */
export function selectionToPageContent(
  { state }: Editor,
  keepsHeading: boolean,
): { title: string; content: PageHtml } | null {
  const { from, to, empty } = state.selection
  if (empty) return null

  const selected = state.doc.cut(from, to)
  const content = writePageHtml(selected)
  const { title, source } = titleOf(selected.children)
  return { title, content: source && !keepsHeading ? withoutPlainHeading(content, source) : content }
}

/** The title is taken from the first block with text. */
export function titleOf(blocks: readonly Node[]): { title: string; source?: Node } {
  const source = blocks.find(node => titled.includes(node.type.name) && wordsOf(node))
  const text = source ? titleTextOf(source) : ''
  // An emoji consists of two characters, and half of one cannot be shown.
  const start = text.slice(0, LONGEST_TITLE).replace(/\p{Surrogate}$/u, '')
  const title = text.length > LONGEST_TITLE ? `${start}...` : text
  return { title: title.trim(), source }
}

function titleTextOf(node: Node): string {
  const isMadeOfRows = node.type.name !== 'heading' && node.type.name !== 'paragraph'
  return wordsOf(isMadeOfRows ? node.firstChild! : node)
}

function wordsOf(node: Node): string {
  return plainPageWords(writePageHtml(node))
}

/** Removes the heading that became the title. It stays if it has formatting or links, which a title cannot hold. */
function withoutPlainHeading(content: PageHtml, node: Node): PageHtml {
  const isPlain = node.children.every(({ isText, marks }) => isText && marks.length === 0)
  if (node.type.name !== 'heading' || !isPlain) return content
  return content.replace(writePageHtml(node.type.schema.topNodeType.create(null, node)), '')
}
