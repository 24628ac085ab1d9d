import { displayOf } from './displayOf'
import { boxes } from './readShownList'

const drawnLine = /\bmso-list:\s*l\d+ level(\d)/
const drawnSign = '[style*="mso-list:Ignore"], [style*="mso-special-format"]'
const lists = 'ul, ol, menu, dir'
/** What is more than the words beside a box. */
const parts = 'h1, h2, h3, h4, h5, h6, ul, ol, table, pre'

/**
 * Makes lists of what word processors copy. They write items as paragraphs that begin with a drawn bullet or number, or
 * each item as a list of its own. Tasks may be words beside a box, and a browser copies some items of a list without the
 * list.
 */
export function joinDrawnLists(body: HTMLElement): void {
  for (const line of body.querySelectorAll('p')) joinDrawnLine(line)
  const items = [...body.querySelectorAll('li')]
  const levels = items.map(levelOf)
  for (const [at, item] of items.entries()) if (levels[at]) joinOnlineLine(item, levels[at])
  for (const box of body.querySelectorAll<HTMLElement>(boxes)) joinDrawnTask(box)
  for (const item of body.querySelectorAll('li')) if (!item.parentElement!.matches(lists)) moveIntoList(item, 1, 'ul')
}

function joinDrawnLine(line: HTMLElement): void {
  const sign = line.querySelector(drawnSign)
  const level = Number(drawnLine.exec(line.getAttribute('style') ?? '')?.[1] ?? (sign ? levelOnSlide(line) : 0))
  if (level === 0) return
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

/** Slides only say how far a line is indented: each level by half an inch. */
function levelOnSlide({ style }: HTMLElement): number {
  return Math.floor((parseFloat(style.marginLeft) || 0) / 0.5) + 1
}

/** Some programs write lists that are nested as flat ones, whose items know their level. Of others there is none. */
function levelOf({ dataset, className, parentElement }: HTMLElement): number {
  const { ariaLevel, stringifyIndent } = dataset
  if (ariaLevel) return Number(ariaLevel)
  const indent = stringifyIndent ?? /\bql-indent-(\d)/.exec(className)?.[1]
  if (indent) return Number(indent) + 1
  return parentElement!.querySelector(':scope > :is([data-stringify-indent], [class*="ql-indent-"])') ? 1 : 0
}

/** An item with the words beside the box. Within lists and tables they are read there. */
function joinDrawnTask(box: HTMLElement): void {
  let row = box.parentElement!
  while (!row.textContent.trim() && row.parentElement) row = row.parentElement
  const isRow = !row.matches('body, html') && row.querySelectorAll(boxes).length === 1 && !row.querySelector(parts)
  if (!isRow || displayOf(box) === 'none' || row.closest('li, table, pre')) return
  const item = row.ownerDocument.createElement('li')
  row.before(item)
  item.append(row)
  moveIntoList(item, 1, 'ul')
}

function joinOnlineLine(item: HTMLElement, level: number): void {
  const list = item.parentElement!
  const around = list.parentElement?.matches('.ListContainerWrapper') ? list.parentElement : list
  around.before(item)
  const start = list.getAttribute('start')
  if (start) item.setAttribute('value', start)
  list.removeAttribute('start')
  moveIntoList(item, level, list.localName)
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
