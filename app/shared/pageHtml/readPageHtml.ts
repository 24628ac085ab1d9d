import { DOMParser, type Node, type Schema } from '@tiptap/pm/model'

/** A node of whatever DOM reads the text: the browser's, or the one of a worker. */
export interface MarkupNode {
  nodeName: string
  nodeType: number
  nodeValue: string | null
  firstChild: MarkupNode | null
  nextSibling: MarkupNode | null
  removeChild(child: MarkupNode): unknown
}

/** The engine's parser, as far as it needs a DOM. */
interface PageParser {
  parse(markup: MarkupNode, options: { preserveWhitespace: 'full' }): Node
}

const textNode = 3
const blockParents = /^(?:BODY|DIV|UL|OL|LI|BLOCKQUOTE|TABLE|THEAD|TBODY|TR|TH|TD)$/i

/**
 * Reads the stored HTML of a page. White space in it counts, except for line breaks and indents between blocks, which
 * other writers put there.
 */
export function readPageHtml(html: string, schema: Schema, parseMarkup: (html: string) => MarkupNode): Node {
  const body = parseMarkup(html)
  if (html.includes('\n')) dropSpaceBetweenBlocks(body)
  const parser: PageParser = DOMParser.fromSchema(schema)
  return parser.parse(body, { preserveWhitespace: 'full' })
}

/** A text of nothing but blanks, which goes over the end of a line. */
export function isLineBreak(text: string): boolean {
  return text.includes('\n') && !text.trim()
}

function dropSpaceBetweenBlocks(parent: MarkupNode): void {
  if (!blockParents.test(parent.nodeName)) return
  for (let child = parent.firstChild; child;) {
    const next = child.nextSibling
    if (child.nodeType !== textNode) dropSpaceBetweenBlocks(child)
    else if (isLineBreak(child.nodeValue ?? '')) parent.removeChild(child)
    child = next
  }
}
