import { isSafeAddress, isSafeImageAddress } from '@/shared/pageHtml'
import { displayOf, isNamedBlock, spacingOf } from './displayOf'
import { isCodeBlock, readShownCode } from './readShownCode'
import { readShownList } from './readShownList'
import { readShownTable } from './readShownTable'
import { ShownLines, type Around } from './ShownLines'

/** Elements of our own that other programs have kept. They need no reading. */
const ownInline =
  'github-link, github-search, inline-document-link, inline-event, inline-katex-component, jira-link, jira-search, linear-link, linear-search, template-picker, vue-document, [data-autocomplete]'
const ownBlock = 'block-katex-component, image-component, jira-issue, mermaid-component, [data-youtube-video]'
/** What a style says of the letters, and not of their place. */
const letterStyles = ['font-weight', 'font-style', 'text-decoration', 'text-decoration-line', 'vertical-align']

/** Emojis are often small pictures, which say what they are: "🎉" or ":tada:". */
const emoji = /^(?:[\p{Extended_Pictographic}\p{Regional_Indicator}\p{Emoji_Modifier}\u200d\ufe0f]+|:[\w+-]+:)$/u

const plain: Around = { marks: [], spacing: 'joined', line: 'p' }

/**
 * Reads any HTML as the blocks that its reader saw: lines, lists, tables, code and pictures, one below the other. What
 * can't stand within a block here is set behind it.
 */
export function readShownBlocks(
  parent: Element,
  around: Around = plain,
  nodes: Iterable<Node> = parent.childNodes,
): Element[] {
  const lines = new ShownLines(parent.ownerDocument)
  for (const node of nodes) readNode(node, lines, around)
  lines.endLine()
  return lines.blocks
}

function readNode(node: Node, lines: ShownLines, around: Around): void {
  if (node.nodeType === Node.TEXT_NODE) lines.addText(node.nodeValue!, around)
  if (!(node instanceof HTMLElement)) return
  if (node.matches(ownInline)) lines.addInline(node.cloneNode(true) as Element, around)
  else if (node.matches(ownBlock)) lines.addBlock(node.cloneNode(true) as Element)
  else if (displayOf(node) !== 'none') readElement(node, lines, around)
}

function readElement(element: HTMLElement, lines: ShownLines, around: Around): void {
  const within = { ...around, spacing: spacingOf(element, around.spacing) }
  switch (element.localName) {
    case 'br':
      lines.breakLine(around)
      break
    case 'img':
      readPicture(element, lines, around)
      break
    case 'hr':
      lines.addBlock(element.cloneNode() as Element)
      break
    case 'ul':
    case 'ol':
    case 'menu':
    case 'dir':
      lines.addBlock(...readShownList(element, within, readShownBlocks))
      break
    case 'table':
      lines.addBlock(...readShownTable(element as HTMLTableElement, within, readShownBlocks))
      break
    case 'blockquote':
      readQuote(element, lines, within)
      break
    default:
      if (isCodeBlock(element)) lines.addBlock(readShownCode(element))
      else if (displayOf(element) === 'block') readBox(element, lines, within)
      else readWords(element, lines, within)
  }
}

function readWords(element: HTMLElement, lines: ShownLines, around: Around): void {
  if (element.localName === 'span' && element.childElementCount === 0 && element.textContent === '\u00a0') {
    lines.addDrawnBlank(around)
    return
  }
  const marks = [...around.marks, ...(isNamedBlock(element) ? markOf(element) : [element])]
  for (const node of element.childNodes) readNode(node, lines, { ...around, marks })
}

function readBox(element: HTMLElement, lines: ShownLines, around: Around): void {
  lines.endLine()
  const line = /^h[1-6]$/.test(element.localName) ? (element.localName as Around['line']) : around.line
  const marks = [...around.marks, ...markOf(element)]
  for (const node of element.childNodes) readNode(node, lines, { ...around, marks, line })
  lines.endLine()
}

/** The letters of a whole block can be bold or struck through. */
function markOf({ style, ownerDocument }: HTMLElement): Element[] {
  const mark = ownerDocument.createElement('span')
  for (const name of letterStyles) mark.style.setProperty(name, style.getPropertyValue(name))
  return mark.style.length ? [mark] : []
}

function readQuote(element: HTMLElement, lines: ShownLines, around: Around): void {
  const quote = element.ownerDocument.createElement('blockquote')
  quote.append(...readShownBlocks(element, { ...around, line: 'p' }))
  if (quote.hasChildNodes()) lines.addBlock(quote)
}

/** Only blocks can be pictures here. One that was a link is written as text in its line, where pages show it. */
function readPicture(element: HTMLElement, lines: ShownLines, around: Around): void {
  const [src, alt, width] = ['src', 'alt', 'width'].map(name => element.getAttribute(name) ?? '')
  if (emoji.test(alt!)) {
    lines.addText(alt!, around)
    return
  }
  if (!src || !isSafeImageAddress(src) || isSpy(element)) return
  const link = around.marks.findLast(mark => mark.matches('a[href]'))?.getAttribute('href')
  if (!link || !isSafeAddress(link) || !/^https?:/i.test(src)) {
    lines.addPicture(element.cloneNode() as Element)
    return
  }
  const words = alt!.replace(/\s+/g, ' ').replace(/[[\]\\]/g, '\\$&') + (/^\d{1,5}$/.test(width!) ? `|${width}` : '')
  lines.addText(`[![${words}](${asTarget(src)})](${asTarget(link)})`, { ...around, marks: [] })
}

/** Nobody sees a single point. It is there to tell its sender who reads. */
function isSpy({ style, attributes }: HTMLElement): boolean {
  return (['width', 'height'] as const).every(side => {
    return /^[01](?:px)?$/.test(style[side] || (attributes.getNamedItem(side)?.value ?? ''))
  })
}

/** Blanks and brackets would end the address. */
function asTarget(address: string): string {
  return address.trim().replace(/[\s()<>\\]/g, sign => `%${sign.charCodeAt(0).toString(16).padStart(2, '0')}`)
}
