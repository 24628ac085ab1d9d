import { isLineBreak } from '@/shared/pageHtml'
import { languageOf } from '../embeds/code/languageOf'

const ownLines = /^(?:address|article|div|dd|dl|dt|h\d|li|ol|p|section|table|tr|ul)$/

/**
 * Turns the code of web pages into plain `<pre><code>`. There, each line may be an element of its own, and a bar with a
 * title and buttons may belong to the block.
 */
export function readForeignCode(body: HTMLElement): void {
  readDrawnCode(body)
  // Some sites leave out `<pre>`, without which the lines would be joined.
  for (const code of body.querySelectorAll('code')) {
    if (code.closest('pre') || !code.querySelector('br, div, p')) continue
    const pre = document.createElement('pre')
    code.replaceWith(pre)
    pre.append(code)
  }

  for (const pre of body.querySelectorAll('pre')) {
    const parts = [...pre.querySelectorAll('code')]
    const code = document.createElement('code')
    code.textContent = textOf(pre, parts).replaceAll('\u00a0', ' ').replace(/\n$/, '')
    const language = findLanguage([parts[0], pre, pre.parentElement])
    if (language) code.className = `language-${language}`
    const whole = document.createElement('pre')
    whole.append(code)
    pre.replaceWith(whole)
  }
}

/** Code that only looks like code, by `white-space: pre`, as browsers copy a part of it. */
function readDrawnCode(body: HTMLElement): void {
  const drawn: Element[] = []
  for (const part of body.querySelectorAll<HTMLElement>('[style*="white-space"]')) {
    if (part.style.whiteSpace !== 'pre' || part.closest('pre, code')) continue
    if (!drawn.length || part.previousSibling !== drawn.at(-1)) {
      drawn.push(document.createElement('pre'))
      part.before(drawn.at(-1)!)
    }
    drawn.at(-1)!.append(part)
  }
  for (const pre of drawn) if (!linesOf(pre).trim().includes('\n')) pre.replaceWith(...pre.childNodes)
}

function textOf(pre: HTMLElement, parts: readonly Element[]): string {
  const isText = ({ nodeType, nodeValue }: Node) => nodeType === Node.TEXT_NODE && nodeValue!.trim() !== ''
  if (!parts.length || [...pre.childNodes].some(isText)) return linesOf(pre)
  // With one `<code>`, the rest is a title. Several are the lines of the code.
  if (parts.length === 1) return linesOf(parts[0]!)
  return pre.textContent.includes('\n') ? linesOf(pre) : parts.map(linesOf).join('\n')
}

function findLanguage(elements: readonly (Element | null | undefined)[]): string | null {
  const names = elements.map(
    element => /\b(?:lang|language|highlight-source)-([^\s"]+)/.exec(element?.className ?? '')?.[1],
  )
  return languageOf(names.find(Boolean))
}

function linesOf(element: Element): string {
  let text = ''
  const endLine = () => {
    if (text && !text.endsWith('\n')) text += '\n'
  }
  function read(node: Node): void {
    if (node.nodeType === Node.TEXT_NODE) {
      const isBetweenLines = isLineBreak(node.nodeValue!) && isLine(node.previousSibling) && isLine(node.nextSibling)
      if (!isBetweenLines) text += node.nodeValue
    } else if (node.nodeName === 'BR') text += '\n'
    else if (node.nodeName !== 'BUTTON') {
      if (isLine(node)) endLine()
      node.childNodes.forEach(read)
      if (isLine(node)) endLine()
    }
  }
  element.childNodes.forEach(read)
  return text
}

function isLine(node: Node | null): boolean {
  return node !== null && ownLines.test(node.nodeName.toLowerCase())
}
