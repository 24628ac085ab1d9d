import { Fragment, type Attrs, type Mark, type Node, type NodeType } from '@tiptap/pm/model'
import { once } from 'lodash-es'
import { pageSchema } from '../pageHtml/schema'

function nodeType(name: string): NodeType {
  const type = pageSchema().nodes[name]
  if (!type) throw new Error(`Pages have no node "${name}"`)
  return type
}

export function createMark(name: string, attributes?: Attrs): Mark {
  const type = pageSchema().marks[name]
  if (!type) throw new Error(`Pages have no mark "${name}"`)
  return type.create(attributes)
}

export function createNode(name: string, attributes?: Attrs | null, content?: readonly Node[]): Node {
  return nodeType(name).create(attributes, content && Fragment.fromArray(content))
}

export function createText(text: string, marks?: readonly Mark[]): Node {
  return pageSchema().text(text, marks)
}

/** Text as it stands, which may be none. */
export function literal(text: string, marks: readonly Mark[]): Node[] {
  return text ? [createText(text, marks)] : []
}

/** One for all. The window needs no schema of its own before the first paste. */
export const emptyParagraph = once(() => createNode('paragraph'))

export function createParagraph(content: readonly Node[]): Node {
  return content.length ? createNode('paragraph', null, content) : emptyParagraph()
}

export function isEmptyParagraph(node: Node): boolean {
  return node.type.name === 'paragraph' && node.childCount === 0
}

const linesOfText = new Set(['paragraph', 'image', 'imageComponent', 'youtube', 'jira-issue', 'blockKatex'])

/** Whether other programs read this block as text. Images are text to them, too. */
export function isText(node: Node): boolean {
  return linesOfText.has(node.type.name) && !isEmptyParagraph(node)
}
