import type { Fragment, Mark, MarkType, Node, NodeType } from '@tiptap/pm/model'
import { escapeAttribute, escapeCode, escapeText } from './escapeHtml'

const voidElements = new Set(['br', 'col', 'hr', 'img'])

/**
 * The stored text of a page. It differs from the engine's own HTML output, which goes through a DOM, in that it is
 * the same everywhere: whatever DOM there is, or none. Whoever stores a page takes its text from here.
 */
export function writePageHtml(page: Node): string {
  return writeFragment(page.content, false)
}

function writeFragment(fragment: Fragment, isCode: boolean): string {
  let html = ''
  const open: { mark: Mark; close: string }[] = []

  fragment.forEach(node => {
    const kept = countSharedMarks(open, node.marks)
    while (open.length > kept) html += open.pop()!.close
    for (const mark of node.marks.slice(kept)) {
      const [before, after] = writeMark(mark)
      html += before
      open.push({ mark, close: after })
    }
    html += writeNode(node, isCode)
  })

  while (open.length) html += open.pop()!.close
  return html
}

function countSharedMarks(open: { mark: Mark }[], marks: readonly Mark[]): number {
  let count = 0
  while (count < open.length && count < marks.length && marks[count]!.eq(open[count]!.mark)) count++
  return count
}

function writeNode(node: Node, isCode: boolean): string {
  if (node.isText) return isCode ? escapeCode(node.text!) : escapeText(node.text!)
  const [before, after] = writeElementOf(node)
  return node.isLeaf ? before + after : before + writeFragment(node.content, node.type.spec.code ?? false) + after
}

type Element = readonly [before: string, after: string]

/** Of nodes and marks without attributes, which are nearly all: theirs never changes. */
const fixedElements = new WeakMap<NodeType | MarkType, Element>()

function writeElementOf(node: Node): Element {
  return fixedElements.get(node.type) ?? remember(node.type, writeSpec(node.type.spec.toDOM!(node)))
}

function writeMark(mark: Mark): Element {
  return fixedElements.get(mark.type) ?? remember(mark.type, writeSpec(mark.type.spec.toDOM!(mark, true)))
}

function remember(type: NodeType | MarkType, element: Element): Element {
  if (!Object.keys(type.spec.attrs ?? {}).length) fixedElements.set(type, element)
  return element
}

/** An element as the schema describes it: its name, perhaps its attributes, then what it holds; 0 is the content. */
type ElementSpec = 0 | string | readonly [name: string, ...rest: unknown[]]

type Attributes = Record<string, string | number | boolean | null | undefined> | null

/** Where the content goes. Escaped text never holds these two characters together. */
const contentHole = '<>'

/** What stands before the content of an element and what stands after it. */
function writeSpec(spec: unknown): Element {
  const [before, after] = writeElement(spec as ElementSpec).split(contentHole)
  return [before!, after ?? '']
}

function writeElement(spec: ElementSpec): string {
  if (spec === 0) return contentHole
  if (typeof spec === 'string') return escapeText(spec)

  const [name, ...rest] = spec
  const hasAttributes = typeof rest[0] === 'object' && !Array.isArray(rest[0])
  const attributes = hasAttributes ? writeAttributes(rest.shift() as Attributes) : ''
  if (voidElements.has(name)) return `<${name}${attributes}>`

  const children = (rest as ElementSpec[]).map(writeElement).join('')
  return `<${name}${attributes}>${children}</${name}>`
}

function writeAttributes(attributes: Attributes): string {
  let text = ''
  for (const name in attributes) {
    const value = attributes[name]
    if (value !== null && value !== undefined) text += ` ${name}="${escapeAttribute(String(value))}"`
  }
  return text
}
