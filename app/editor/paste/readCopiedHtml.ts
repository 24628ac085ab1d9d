import { forOthers, lineElement } from './pasting'

/** What was copied in velnor, with its lines as a page has them. */
export function readCopiedHtml(html: string): HTMLElement {
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  for (const line of body.querySelectorAll(`[${lineElement}]`)) {
    // A line that was copied alone. Somebody may have put it into a text of their own.
    const areWords = line.localName === 'span'
    if (areWords && !isAlone(line, body)) leaveToOthers(line)
    else {
      const restored = renameElement(line, line.getAttribute(lineElement)!)
      if (areWords) body.replaceChildren(restored)
    }
  }
  for (const element of body.querySelectorAll(`[${forOthers}]`)) element.replaceWith(wordsBeside(element))
  return body
}

/** What somebody has written in a mail right beside a box or date is in its element, too. */
function wordsBeside(element: Element): string {
  const words = element.textContent.replace(/\s+/g, ' ').replace(element.getAttribute(forOthers)!, '')
  return words.trim() && words
}

function isAlone({ textContent }: Element, body: HTMLElement): boolean {
  return textContent.trim() === body.textContent.trim() && !body.querySelector('img')
}

function leaveToOthers(words: Element): void {
  for (const date of words.querySelectorAll(`[${forOthers}]`)) date.replaceWith(...date.childNodes)
  words.replaceWith(...words.childNodes)
}

export function renameElement(element: Element, name: string): Element {
  const renamed = element.ownerDocument.createElement(name)
  for (const { name, value } of element.attributes) renamed.setAttribute(name, value)
  renamed.append(...element.childNodes)
  element.replaceWith(renamed)
  return renamed
}
