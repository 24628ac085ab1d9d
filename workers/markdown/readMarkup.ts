import { Parser } from 'htmlparser2'
import { isLineBreak, type MarkupNode } from '@/shared/pageHtml'

/*
 * The DOM of a worker, with as much of it as the engine and the page's schema ask for. A whole one makes so much of each
 * element that reading a long page would take seconds.
 */

class MarkupText {
  readonly nodeType = 3
  readonly nodeName = '#text'
  readonly firstChild = null
  parentNode: MarkupElement | null = null
  previousSibling: Child | null = null
  nextSibling: Child | null = null

  constructor(
    public nodeValue: string,
    readonly isBreak = isLineBreak(nodeValue),
  ) {}
}

const ownerDocument = { createTextNode: (text: string) => new MarkupText(text) }

class MarkupElement {
  readonly nodeType = 1
  readonly nodeValue = null
  readonly nodeName: string
  readonly ownerDocument = ownerDocument
  parentNode: MarkupElement | null = null
  previousSibling: Child | null = null
  nextSibling: Child | null = null
  firstChild: Child | null = null
  lastChild: Child | null = null

  constructor(
    readonly localName: string,
    private readonly attributes: Readonly<Record<string, string>>,
  ) {
    this.nodeName = localName.toUpperCase()
  }

  get tagName(): string {
    return this.nodeName
  }

  get parentElement(): MarkupElement | null {
    return this.parentNode
  }

  get children(): MarkupElement[] {
    const children: MarkupElement[] = []
    for (let child = this.firstChild; child; child = child.nextSibling)
      if (child instanceof MarkupElement) children.push(child)
    return children
  }

  get firstElementChild(): MarkupElement | null {
    let child = this.firstChild
    while (child && !(child instanceof MarkupElement)) child = child.nextSibling
    return child
  }

  get classList(): string[] {
    return (this.getAttribute('class') ?? '').split(/\s+/).filter(Boolean)
  }

  get style(): object {
    const written = this.attributes['style']
    return written ? readStyle(written) : withoutStyle
  }

  getAttribute(name: string): string | null {
    return this.attributes[name] ?? null
  }

  hasAttribute(name: string): boolean {
    return name in this.attributes
  }

  appendChild(child: Child): void {
    child.parentNode?.removeChild(child)
    child.parentNode = this
    child.previousSibling = this.lastChild
    if (this.lastChild) this.lastChild.nextSibling = child
    else this.firstChild = child
    this.lastChild = child
  }

  removeChild(child: Child): void {
    const { previousSibling: before, nextSibling: after } = child
    if (before) before.nextSibling = after
    else this.firstChild = after
    if (after) after.previousSibling = before
    else this.lastChild = before
    child.parentNode = child.previousSibling = child.nextSibling = null
  }

  matches(selector: string): boolean {
    return selectorOf(selector)(this)
  }

  closest(selector: string): MarkupElement | null {
    return this.matches(selector) ? this : (this.parentNode?.closest(selector) ?? null)
  }

  querySelectorAll(selector: string): MarkupElement[] {
    return this.children.flatMap(child => [
      ...(child.matches(selector) ? [child] : []),
      ...child.querySelectorAll(selector),
    ])
  }

  querySelector(selector: string): MarkupElement | null {
    for (const child of this.children) {
      const found = child.matches(selector) ? child : child.querySelector(selector)
      if (found) return found
    }
    return null
  }
}

type Child = MarkupText | MarkupElement
type Test = (element: MarkupElement) => boolean

const selectors = new Map<string, Test>()

function selectorOf(selector: string): Test {
  const known = selectors.get(selector)
  if (known) return known
  const test = readSelector(selector)
  selectors.set(selector, test)
  return test
}

/** `li`, `a[href]`, `div[data-type="task"]`, `span[class^="diff"]`, and two of them with a blank or a ">" between. */
function readSelector(selector: string): Test {
  const [inner = '', ...around] = selector.split(' ').reverse()
  const [outer, isParent] = [around.at(-1), around.length > 1]
  const [, name, attribute = '', operator, value = ''] =
    /^([\w-]+)(?:\[([\w-]+)(?:(\^?=)"([^"]*)")?\])?$/.exec(inner) ?? []
  if (!name) throw new Error(`"${selector}" is no selector that is known here`)
  const isThis: Test = element => {
    if (element.localName !== name) return false
    if (!attribute) return true
    const given = element.getAttribute(attribute)
    return given !== null && (!operator || (operator === '=' ? given === value : given.startsWith(value)))
  }
  if (outer === undefined) return isThis
  return element =>
    isThis(element) && Boolean(isParent ? element.parentNode?.matches(outer) : element.parentNode?.closest(outer))
}

const propertyOf = (name: string) => name.replace(/[A-Z]/g, letter => `-${letter.toLowerCase()}`)
const withoutStyle = readStyle('')

/** What a `style` says: `style.fontWeight`, or `style.getPropertyValue('font-weight')`. */
function readStyle(written: string): object {
  const values = new Map<string, string>()
  for (const rule of written.split(';')) {
    const at = rule.indexOf(':')
    const [name, value] = [rule.slice(0, Math.max(0, at)).trim(), rule.slice(at + 1).trim()]
    if (name && value) values.set(name, value)
  }
  const own = { length: values.size, getPropertyValue: (name: string) => values.get(propertyOf(name)) ?? '' }
  return new Proxy(own, {
    get: (_own, name) => own[name as keyof typeof own] ?? values.get(propertyOf(String(name))) ?? '',
  })
}

/** Reads HTML in a worker, which has no DOM of its own. Nothing in it is loaded or run. */
export function readMarkup(html: string): MarkupNode {
  const body = new MarkupElement('body', {})
  let open = body
  const parser = new Parser(
    {
      onopentag(name, attributes) {
        const element = new MarkupElement(name, attributes)
        open.appendChild(element)
        open = element
      },
      ontext(text) {
        const [before, next] = [open.lastChild, new MarkupText(text)]
        // "&lt;" and its like come one by one. A line break between blocks has to stay apart, since it is no text.
        const goesOn = before instanceof MarkupText && !before.isBreak && !next.isBreak
        if (goesOn) before.nodeValue += text
        else open.appendChild(next)
      },
      onclosetag() {
        open = open.parentNode!
      },
    },
    { lowerCaseAttributeNames: false },
  )
  parser.end(html)
  return body as unknown as MarkupNode
}
