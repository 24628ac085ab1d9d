import type { ResolvedPos } from '@tiptap/pm/model'
import { TASK_NODE } from '@/shared/pageHtml'
import { copiedDateOf } from '../tasks/taskDate'
import { forOthers, lineElement } from './pasting'
import { renameElement } from './readCopiedHtml'

const spaced = 'p, h1, h2, h3, h4, h5, h6, ul, ol, blockquote, table, img'

/** Gives copied HTML what a page shows by its own styles. `$from` is where the copied text begins. */
export function drawForOthers(copied: ParentNode, $from: ResolvedPos): void {
  for (const task of copied.querySelectorAll(`[data-type="${TASK_NODE}"]`)) drawTask(task)
  for (const mark of copied.querySelectorAll('mark')) drawMark(mark)
  for (const table of copied.querySelectorAll('table')) drawLines(table)
  drawHalfLists(copied, $from)
}

/** A line that is copied alone is words for others: in a paragraph or heading it would tear the sentence around it. */
export function writeAsWords(line: Element): void {
  // The box of a task. Its date stays.
  line.querySelector(`[${forOthers}]:first-child`)?.remove()
  const name = line.getAttribute(lineElement) ?? line.localName
  renameElement(line, 'span').setAttribute(lineElement, name)
}

/**
 * Puts blocks as far apart as a page does. Others keep lines apart, give an empty one no height, and show no empty line
 * below a list, a quote or a table.
 */
export function drawSpaces(copied: ParentNode): void {
  for (const block of copied.querySelectorAll<HTMLElement>(spaced)) {
    const { localName, parentElement, previousElementSibling: previous } = block
    const [above, below] = localName === 'img' ? [8, 8] : /^h\d$/.test(localName) ? [14, 2] : [0, 0]
    const isApart = !parentElement && previous?.matches('ul, ol, blockquote, table')
    // Word processors don't read "0" or "1em". A list for which "margin" is set has no indent there.
    block.style.marginTop = `${isApart ? above + 20 : above}px`
    block.style.marginBottom = `${below}px`
  }
  const last = [...copied.querySelectorAll('*')].at(-1)
  for (const line of copied.querySelectorAll('p:empty')) {
    // Whoever writes on behind the copy does so in its last line. If it had a height, others would begin a new one.
    if (line !== last) line.append(document.createElement('br'))
  }
}

function drawTask(task: Element): void {
  const [completed, start, end, rrule] = ['completed', 'start', 'end', 'rrule'].map(name => task.getAttribute(name))
  // Many programs leave out a real checkbox.
  task.prepend(draw(completed === 'true' ? '☑ ' : '☐ '))
  const date = copiedDateOf({ start, end, rrule })
  if (date) task.append(draw(date))
  const { outerHTML } = task.cloneNode() as Element
  // Word processors put an empty item behind a list with other blocks.
  renameElement(task, 'p').setAttribute(lineElement, outerHTML)
}

function draw(text: string): Element {
  const element = document.createElement('span')
  element.setAttribute(forOthers, text)
  element.append(text)
  return element
}

/** Word processors leave out the words of a mark itself, and know no transparent colors. */
function drawMark(mark: HTMLElement): void {
  const words = document.createElement('span')
  words.style.backgroundColor = onPaper(mark.dataset['color'] ?? '#ffe89a')
  words.append(...mark.childNodes)
  mark.append(words)
}

/** A transparent color as it is seen on white. */
function onPaper(color: string): string {
  const [, parts = '', share] = /^rgba\(([\d, ]+), ?([\d.]+)\)$/.exec(color) ?? []
  const seen = parts.split(',').map(part => Math.round(255 - (255 - Number(part)) * Number(share)))
  return share ? `rgb(${seen.join(', ')})` : color
}

/** Mail programs draw none by themselves, and word processors take the width of the cells from these attributes. */
function drawLines(table: HTMLElement): void {
  table.setAttribute('border', '1')
  table.setAttribute('cellpadding', '6')
  table.setAttribute('cellspacing', '0')
  table.style.borderCollapse = 'collapse'
}

/** Half a list goes on with its numbers, and has no sign for an item of which only nested ones were copied. */
function drawHalfLists(copied: ParentNode, $from: ResolvedPos): void {
  const numbers: number[] = []
  for (let depth = $from.depth; depth > 0; depth--) {
    const { type, attrs } = $from.node(depth)
    if (type.name === 'orderedList') numbers.push(Number(attrs.start) + $from.index(depth))
  }
  const firstItems: HTMLElement[] = []
  for (let element = copied.firstElementChild; element; element = element.firstElementChild) {
    if (element.localName === 'li') firstItems.unshift(element as HTMLElement)
  }
  // Both begin with the innermost list. The outer ones may not have been copied.
  for (const item of firstItems) {
    const number = item.matches('ol > li') && numbers.shift()
    if (number) item.setAttribute('value', String(number))
    if (item.firstElementChild?.localName !== 'p') item.style.listStyleType = 'none'
  }
}
