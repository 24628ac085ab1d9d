import { isLineBreak } from '@/shared/pageHtml'
import { languageOf } from '../../embeds/code/languageOf'
import { displayOf } from './displayOf'

/** Some sites leave out `<pre>` around the lines of their code. */
export function isCodeBlock(element: HTMLElement): boolean {
  if (element.localName !== 'code') return element.localName === 'pre'
  return displayOf(element) === 'block' || element.querySelector('br, div, p') !== null
}

/**
 * Code as a plain `<pre><code>`. In web pages, each line may be an element of its own, and a bar with a title and buttons
 * may stand above it in the same block.
 */
export function readShownCode(element: HTMLElement): Element {
  const parts = element.localName === 'code' ? [element] : [...element.querySelectorAll('code')]
  const code = element.ownerDocument.createElement('code')
  code.textContent = textOf(element, parts).replaceAll('\u00a0', ' ').replace(/\n$/, '')
  const language = findLanguage([parts[0], element, element.parentElement])
  if (language) code.className = `language-${language}`
  const block = element.ownerDocument.createElement('pre')
  block.append(code)
  return block
}

function textOf(block: HTMLElement, parts: readonly Element[]): string {
  const first = parts[0]
  const isAbove = (node: Node) =>
    first !== undefined &&
    isLine(node) &&
    !node.contains(first) &&
    Boolean(node.compareDocumentPosition(first) & Node.DOCUMENT_POSITION_FOLLOWING)
  const text = linesOf(block, isAbove)
  // Each `<code>` is a line where there is nothing else.
  const isInLines =
    parts.length > 1 && !text.includes('\n') && text === parts.map(({ textContent }) => textContent).join('')
  return isInLines ? parts.map(part => linesOf(part)).join('\n') : text
}

function findLanguage(elements: readonly (Element | null | undefined)[]): string | null {
  const names = elements.map(
    element => /\b(?:lang|language|highlight-source)-([^\s"]+)/.exec(element?.className ?? '')?.[1],
  )
  return languageOf(names.find(Boolean))
}

function linesOf(element: Element, isLeftOut: (node: Node) => boolean = () => false): string {
  let text = ''
  const endLine = () => {
    if (text && !text.endsWith('\n')) text += '\n'
  }
  function read(node: Node): void {
    if (node.nodeType === Node.TEXT_NODE) {
      const isBetweenLines = isLineBreak(node.nodeValue!) && isLine(node.previousSibling) && isLine(node.nextSibling)
      if (!isBetweenLines) text += node.nodeValue
    } else if (node.nodeName === 'BR') text += '\n'
    else if (node.nodeName !== 'BUTTON' && !isLeftOut(node)) {
      if (isLine(node)) endLine()
      node.childNodes.forEach(read)
      if (isLine(node)) endLine()
    }
  }
  element.childNodes.forEach(read)
  return text
}

function isLine(node: Node | null): boolean {
  return node instanceof HTMLElement && (node.localName === 'tr' || displayOf(node) === 'block')
}
