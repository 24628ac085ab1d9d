import { TASK_NODE } from '@/shared/pageHtml'
import { spacingOf } from './displayOf'
import type { Around, ReadShown } from './ShownLines'

/** What is drawn as the box of a task. */
export const boxes = 'input[type="checkbox"], [aria-roledescription="checkbox"], .checkbox:empty'
const storedTask = `:scope > [data-type="${TASK_NODE}"]`

/** An item holds one line and the lists below it. All else that it shows is set behind it. */
interface Item {
  number: number
  line: Element | null
  nested: Element[]
  behind: Element[]
}

/**
 * A list, divided where something stands between two items that can't be within one. The numbers go on behind it. Where
 * they don't count on by one, or are letters, the items become lines that begin with what their reader saw.
 */
export function readShownList(list: HTMLElement, around: Around, read: ReadShown): Element[] {
  const page = list.ownerDocument
  const isOrdered = list.localName === 'ol'
  const items = readItems(list, around, read)
  const first = items[0]?.number ?? 0
  const isCounted = first >= 0 && items.every(({ number }, at) => number === first + at)
  const hasLetters = /^a$/i.test(list.getAttribute('type') ?? '')
  if (isOrdered && (hasLetters || !isCounted)) return items.flatMap(item => toLines(item, list))

  const blocks: Element[] = []
  let open: Element | null = null
  for (const { number, line, nested, behind } of items) {
    // A bullet before a picture alone says nothing.
    if (line || isOrdered || !behind.length) {
      if (!open) {
        open = page.createElement(isOrdered ? 'ol' : 'ul')
        if (isOrdered) open.setAttribute('start', String(number))
        blocks.push(open)
      }
      const item = page.createElement('li')
      item.append(line ?? page.createElement('p'), ...nested)
      open.append(item)
    }
    blocks.push(...behind)
    if (behind.length) open = null
  }
  return blocks
}

function toLines({ number, line, nested, behind }: Item, list: HTMLElement): Element[] {
  const type = list.getAttribute('type')
  const sign = type === 'a' ? lettersOf(number) : type === 'A' ? lettersOf(number).toUpperCase() : number
  const first = list.ownerDocument.createElement('p')
  first.append(`${sign}. `, ...(line?.childNodes ?? []))
  return [first, ...nested, ...behind]
}

/** 1 is "a", 27 is "aa". */
function lettersOf(number: number): string {
  if (number < 1) return String(number)
  const before = Math.floor((number - 1) / 26)
  return (before ? lettersOf(before) : '') + String.fromCharCode(97 + ((number - 1) % 26))
}

function readItems(list: HTMLElement, around: Around, read: ReadShown): Item[] {
  const step = list.hasAttribute('reversed') ? -1 : 1
  const count = [...list.children].filter(isItem).length
  let number = readNumber(list, 'start') ?? (step < 0 ? count : 1)
  const items: Item[] = []
  for (const node of list.childNodes) {
    const last = items.at(-1)
    if (isItem(node)) {
      number = readNumber(node, 'value') ?? number
      const item = readItem(node, around, number, read)
      // Some lists have an item of its own for the list below a line.
      if (last && list.localName !== 'ol' && !item.line && isList(item.behind[0])) setBelow(last, item.behind)
      else items.push(item)
      number += step
    } else {
      const blocks = read(list, around, [node])
      if (last) setBelow(last, blocks)
      else if (blocks.length) items.push({ number, line: null, nested: [], behind: blocks })
    }
  }
  return items
}

function readItem(item: HTMLElement, around: Around, number: number, read: ReadShown): Item {
  const task = readTask(item)
  const blocks = read(item, { ...around, spacing: spacingOf(item, around.spacing), line: 'p' })
  const first = /^(?:p|h\d)$/.test(blocks[0]?.localName ?? '') ? blocks.shift()! : null
  const line = task ?? (first && item.ownerDocument.createElement('p'))
  line?.append(...(first?.childNodes ?? []))
  const shown: Item = { number, line, nested: [], behind: [] }
  setBelow(shown, blocks)
  return shown
}

/** The empty task that holds the words of an item with a box. */
function readTask(item: HTMLElement): Element | null {
  const stored = item.querySelector(storedTask)
  if (stored) return stored.cloneNode() as Element
  const box = [...item.querySelectorAll(boxes)].find(found => found.closest('li') === item)
  box?.remove()
  const drawn = item.style.getPropertyValue('--en-checked').trim()
  if (!box && !drawn && item.getAttribute('role') !== 'checkbox') return null
  const isDone =
    box?.matches('[checked], .checkbox-on') || item.getAttribute('aria-checked') === 'true' || drawn === 'true'
  const task = item.ownerDocument.createElement('div')
  task.dataset['type'] = TASK_NODE
  task.setAttribute('completed', String(isDone))
  return task
}

function setBelow(item: Item, blocks: readonly Element[]): void {
  for (const block of blocks) {
    const isNested = item.line && !item.behind.length && isList(block)
    ;(isNested ? item.nested : item.behind).push(block)
  }
}

function isItem(node: Node): node is HTMLElement {
  return node.nodeName === 'LI'
}

function isList(element: Element | undefined): boolean {
  return element?.localName === 'ul' || element?.localName === 'ol'
}

function readNumber(element: Element, name: string): number | null {
  const text = element.getAttribute(name)?.trim() ?? ''
  return /^-?\d{1,9}$/.test(text) ? Number(text) : null
}
