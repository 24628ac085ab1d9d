import type { Attrs, Fragment, Mark, MarkType, Node, NodeType } from '@tiptap/pm/model'
import { escapeAttribute, escapeCode, escapeText } from './escapeHtml'
import { storedTask } from './schema/lists'
import { storedPageLink, unfinishedLink } from './schema/mentions'
import { present, type StoredElementSpec } from './schema/storedAttributes'
import { withoutTokens } from './withoutTokens'

const voidElements = new Set(['br', 'col', 'hr', 'img'])

/**
 * Writes a page as the HTML in which it is stored. Whoever stores a page uses this, because the engine's own output
 * goes through a DOM and is not the same in every browser and worker.
 */
export function writePageHtml(page: Pick<Node, 'content'>): string {
  // Joined at once: a text that has grown piece by piece keeps all its pieces in memory.
  const html: string[] = []
  writeFragment(page.content, false, html)
  return withoutTokens(html.join(''))
}

function writeFragment(fragment: Fragment, isCode: boolean, html: string[]): void {
  const open: { mark: Mark; close: string }[] = []

  for (const node of fragment.content) {
    const kept = countSharedMarks(open, node.marks)
    while (open.length > kept) html.push(open.pop()!.close)
    while (open.length < node.marks.length) {
      const mark = node.marks[open.length]!
      const [before, close] = writeMark(mark)
      html.push(before)
      open.push({ mark, close })
    }
    writeNode(node, isCode, html)
  }

  while (open.length) html.push(open.pop()!.close)
}

function countSharedMarks(open: { mark: Mark }[], marks: readonly Mark[]): number {
  let count = 0
  while (count < open.length && count < marks.length && marks[count]!.eq(open[count]!.mark)) count++
  return count
}

function writeNode(node: Node, isCode: boolean, html: string[]): void {
  const text = node.text ?? unfinishedLink(node)
  if (text !== null) return void html.push(isCode ? escapeCode(text) : escapeText(text))
  const [before, after] = writeElementOf(node)
  html.push(before)
  writeFragment(node.content, node.type.spec.code ?? false, html)
  html.push(after)
}

type Element = readonly [before: string, after: string]

/*
 * The engine prepares the attributes of every element anew, which takes longer than all the rest. So elements whose
 * attributes have no values, which are most, are prepared once, and the most frequent others are asked for directly.
 */
const plainElements = new WeakMap<NodeType | MarkType, Element>()
const directElements: Record<string, (attributes: Attrs) => StoredElementSpec> = {
  taskItemContent: storedTask,
  inlineDocumentLink: storedPageLink,
  heading: attributes => [`h${attributes.level}`, blockId(attributes), 0],
  blockquote: attributes => ['blockquote', blockId(attributes), 0],
}

function blockId({ id }: Record<string, unknown>): Record<string, string> {
  return present({ 'data-id': id })
}

function writeElementOf(node: Node): Element {
  const direct = directElements[node.type.name]?.(node.attrs)
  if (direct) return [`<${direct[0]}${writeAttributes(direct[1])}>`, `</${direct[0]}>`]
  const prepare = () => writeSpec(node.type.spec.toDOM!(node))
  return isPlain(node) ? remember(node.type, prepare) : prepare()
}

function writeMark(mark: Mark): Element {
  const prepare = () => writeSpec(mark.type.spec.toDOM!(mark, true))
  return isPlain(mark) ? remember(mark.type, prepare) : prepare()
}

function isPlain({ type, attrs }: Node | Mark): boolean {
  const defaults = type.spec.attrs
  for (const name in attrs) if (attrs[name] !== defaults?.[name]?.default) return false
  return true
}

function remember(type: NodeType | MarkType, prepare: () => Element): Element {
  const known = plainElements.get(type)
  if (known) return known
  const element = prepare()
  plainElements.set(type, element)
  return element
}

/** An element as the schema describes it: its name, perhaps its attributes, then what it holds; 0 is the content. */
type ElementSpec = 0 | string | readonly [name: string, ...rest: unknown[]]

type Attributes = Record<string, string | number | boolean | null | undefined>

/** Marks the point in a written element where its content belongs. Escaped text never holds these two characters. */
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
  const attributes = hasAttributes ? writeAttributes((rest.shift() ?? {}) as Attributes) : ''
  if (voidElements.has(name)) return `<${name}${attributes}>`

  const children = (rest as ElementSpec[]).map(writeElement).join('')
  return `<${name}${attributes}>${children}</${name}>`
}

function writeAttributes(attributes: Attributes): string {
  let text = ''
  // Not with `for … in`: the browser then throws the compiled writer away and compiles it anew, hundreds of times.
  for (const name of Object.keys(attributes)) {
    const value = attributes[name]
    if (value !== null && value !== undefined) text += ` ${name}="${escapeAttribute(String(value))}"`
  }
  return text
}
