import { forOthers, lineElement, ownCopy } from './pasting'

/** What was copied in velnor, with its lines as a page has them. */
export function readCopiedHtml(html: string): HTMLElement {
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  if (html.includes(ownCopy)) joinBrokenLines(body)
  for (const line of body.querySelectorAll(`[${lineElement}]`)) {
    // A line that was copied alone. Somebody may have put it into a text of their own.
    const areWords = line.localName === 'span'
    if (areWords && !isAlone(line, body)) leaveToOthers(line)
    else {
      const restored = restoreLine(line, line.getAttribute(lineElement)!)
      if (areWords) body.replaceChildren(restored)
    }
  }
  for (const element of body.querySelectorAll(`[${forOthers}]`)) element.replaceWith(wordsBeside(element))
  return body
}

/** Some programs break long lines beside a blank. On a page both would be blanks. */
function joinBrokenLines(body: HTMLElement): void {
  const texts = body.ownerDocument.createNodeIterator(body, NodeFilter.SHOW_TEXT)
  for (let text = texts.nextNode(); text; text = texts.nextNode()) {
    if (!text.parentElement!.closest('pre')) text.nodeValue = text.nodeValue!.replace(/ ?\r?\n ?/g, ' ')
  }
}

/** `stored` is the name of the element, or the element itself: others leave out the tick and the dates of a task. */
function restoreLine(line: Element, stored: string): Element {
  const task = new DOMParser().parseFromString(stored, 'text/html').body.firstElementChild
  const restored = renameElement(line, task?.localName ?? stored)
  for (const { name, value } of task?.attributes ?? []) restored.setAttribute(name, value)
  return restored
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
