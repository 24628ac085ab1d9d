const drawnLine = /\bmso-list:\s*l\d+ level(\d)/
const drawnSign = '[style*="mso-list:Ignore"]'
const lists = 'ul, ol, menu, dir'

/**
 * Makes lists of what word processors copy. They write items as paragraphs that begin with a drawn bullet or number, or
 * each item as a list of its own. A browser copies some items of a list without the list.
 */
export function joinDrawnLists(body: HTMLElement): void {
  for (const line of body.querySelectorAll('p')) joinDrawnLine(line)
  for (const item of body.querySelectorAll<HTMLElement>('li[data-aria-level]')) joinOnlineLine(item)
  for (const item of body.querySelectorAll('li')) if (!item.parentElement!.matches(lists)) moveIntoList(item, 1, 'ul')
}

function joinDrawnLine(line: HTMLElement): void {
  const level = Number(drawnLine.exec(line.getAttribute('style') ?? '')?.[1] ?? 0)
  if (level === 0) return
  const sign = line.querySelector(drawnSign)
  const text = sign?.textContent?.trim() ?? ''
  const isNumber = /^\d{1,9}[.)]$/.test(text)
  // A bullet can be the letter "o". Numbers such as "a)" or "1.2" would be others in a list of ours.
  if (!isNumber && /[\p{L}\p{N}]/u.test(text) && text !== 'o') {
    sign!.replaceWith(`${text} `)
    return
  }
  sign?.remove()
  const item = line.ownerDocument.createElement('li')
  if (isNumber) item.setAttribute('value', String(parseInt(text, 10)))
  line.before(item)
  item.append(line)
  moveIntoList(item, level, isNumber ? 'ol' : 'ul')
}

function joinOnlineLine(item: HTMLElement): void {
  const list = item.parentElement!
  const around = list.parentElement?.matches('.ListContainerWrapper') ? list.parentElement : list
  around.before(item)
  const start = list.getAttribute('start')
  if (start) item.setAttribute('value', start)
  list.removeAttribute('start')
  moveIntoList(item, Number(item.dataset['ariaLevel']), list.localName)
  if (!list.children.length) around.remove()
}

/** Moves an item into the list above it, or into a new list at its place. */
function moveIntoList(item: Element, level: number, kind: string): void {
  const page = item.ownerDocument
  let list = item.previousElementSibling
  if (!list?.matches(level === 1 ? kind : lists)) {
    list = page.createElement(kind)
    item.before(list)
  }
  for (let depth = 1; depth < level && list.lastElementChild; depth++) {
    const last: Element = list.lastElementChild
    const nested = last.lastElementChild
    list = nested?.matches(lists) ? nested : last.appendChild(page.createElement(kind))
  }
  list.append(item)
}
