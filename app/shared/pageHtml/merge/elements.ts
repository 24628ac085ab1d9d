/** An element of a stored page, read without a DOM or the schema of pages, which workers would have to load for it. */
export interface PageElement {
  name: string
  /** The values are as they are written, with their quotes. */
  attributes: ReadonlyMap<string, string>
  children: readonly PageNode[]
}
export type PageNode = PageElement | string
export type Blocks = readonly PageNode[]

const tagPattern = /<(\/?)([a-z][\w-]*)(?![\w-])((?:"[^"<]*"|'[^'<]*'|[^"'<>])*)>/gi
const attributePattern = /([^\s=/]+)(?:=("[^"]*"|'[^']*'|\S+))?/g
const voidElements = new Set(['br', 'col', 'hr', 'img', 'input', 'wbr'])

/** No page is nested like that. To write such elements would take a time that grows with the square of their depth. */
const deepest = 1000

/** What is nested too deep is answered as one text. */
export function readElements(html: string): PageNode[] {
  const page: PageNode[] = []
  const open: { name: string; children: PageNode[] }[] = []
  const add = (node: PageNode) => node && (open.at(-1)?.children ?? page).push(node)
  let end = 0
  for (const { 0: tag, 1: closes, 2: name = '', 3: attributes = '', index } of html.matchAll(tagPattern)) {
    add(html.slice(end, index))
    end = index + tag.length
    if (closes) {
      const depth = open.findLastIndex(element => element.name === name)
      if (depth >= 0) open.length = depth
      continue
    }
    const children: PageNode[] = []
    add({ name, attributes: attributes ? readAttributes(attributes) : withoutAttributes, children })
    if (!voidElements.has(name)) open.push({ name, children })
    if (open.length > deepest) return [html]
  }
  add(html.slice(end))
  return page
}

const withoutAttributes: ReadonlyMap<string, string> = new Map()

function readAttributes(written: string): ReadonlyMap<string, string> {
  return new Map([...written.matchAll(attributePattern)].map(([, key, value]) => [key!, value ?? '""'] as const))
}

const written = new WeakMap<PageElement, string>()

export function htmlOf(node: PageNode): string {
  if (typeof node === 'string') return node
  // Without elements in it, it is written anew in less time than it takes to look it up.
  const isShort = node.children.every(child => typeof child === 'string')
  const known = isShort ? undefined : written.get(node)
  if (known !== undefined) return known
  const closing = voidElements.has(node.name) ? '' : `</${node.name}>`
  const html = openingOf(node) + node.children.map(htmlOf).join('') + closing
  if (!isShort) written.set(node, html)
  return html
}

export function openingOf({ name, attributes }: PageElement): string {
  if (attributes.size === 0) return `<${name}>`
  return `<${name}${[...attributes].map(([key, value]) => ` ${key}=${value}`).join('')}>`
}

export function isTask(node: PageNode | undefined): node is PageElement {
  return typeof node === 'object' && node.attributes.get('data-type') === '"taskItemContent"'
}

/** The id of a task, or of a list item that is one. */
export function taskIdOf(node: PageNode): string | undefined {
  const task = typeof node === 'object' && node.name === 'li' ? node.children[0] : node
  const id = isTask(task) ? task.attributes.get('id') : undefined
  return id === '""' ? undefined : id
}

/** Whether it holds words and no blocks. */
export function isLine(element: PageElement): boolean {
  return /^(?:p|h[1-6]|pre)$/.test(element.name) || isTask(element)
}

export function isContainer({ name }: PageElement): boolean {
  return /^(?:ul|ol|li|blockquote|table|tbody|tr|td|th)$/.test(name)
}

/** Whether it holds neither words nor anything to look at. */
export function isBlank(node: PageNode): boolean {
  if (typeof node === 'string') return !node.trim()
  return (isLine(node) || isContainer(node)) && node.children.every(isBlank)
}

/** Words, and what else there is to see. */
export function partsOf(node: PageNode): string[] {
  if (typeof node === 'string') return node.match(/\S+/g) ?? []
  return node.children.length > 0 ? node.children.flatMap(partsOf) : isBlank(node) ? [] : [htmlOf(node)]
}
