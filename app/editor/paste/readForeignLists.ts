import { TASK_NODE } from '@/shared/pageHtml'

const foreignLine = /\bmso-list:\s*l\d+ level(\d)/
const lists = 'ul, ol'

const onlineLine = 'li[data-aria-level]'

/**
 * Makes lists and tasks of what word processors copy. They write list items as paragraphs that begin with a bullet, or
 * each item as a list of its own, and tasks as items with a picture of a box.
 */
export function readForeignLists(body: HTMLElement): void {
  for (const blank of body.querySelectorAll('o\\:p, .EOP')) blank.remove()
  for (const line of body.querySelectorAll('p')) readDrawnLine(line)
  for (const item of body.querySelectorAll<HTMLElement>(onlineLine)) readOnlineLine(item)
  for (const item of body.querySelectorAll('li[role="checkbox"]')) {
    for (const box of item.querySelectorAll('img[aria-roledescription="checkbox"]')) box.remove()
    makeTask(item, item.getAttribute('aria-checked') === 'true')
  }
  for (const box of body.querySelectorAll('li input[type="checkbox"], li > .checkbox')) {
    const item = box.closest('li')!
    box.remove()
    makeTask(item, box.matches('[checked], .checkbox-on'))
  }
}

function readDrawnLine(line: HTMLElement): void {
  const level = Number(foreignLine.exec(line.getAttribute('style') ?? '')?.[1] ?? 0)
  if (level === 0) return
  const sign = line.querySelector('[style*="mso-list:Ignore"]')
  const text = sign?.textContent?.trim() ?? ''
  sign?.remove()
  const item = document.createElement('li')
  line.before(item)
  item.append(line)
  moveIntoList(item, level, /^\w+[.)]/.test(text) ? 'ol' : 'ul', parseInt(text, 10))
}

function readOnlineLine(item: HTMLElement): void {
  const list = item.parentElement!
  const around = list.parentElement?.matches('.ListContainerWrapper') ? list.parentElement : list
  around.before(item)
  moveIntoList(item, Number(item.dataset['ariaLevel']), list.localName, Number(list.getAttribute('start')))
  if (!list.children.length) around.remove()
}

/** Moves an item into the list above it, or into a new list at its place. */
function moveIntoList(item: HTMLElement, level: number, kind: string, number: number): void {
  let list = item.previousElementSibling
  if (!list?.matches(level === 1 ? kind : lists)) {
    list = document.createElement(kind)
    if (number > 1) list.setAttribute('start', String(number))
    item.before(list)
  }
  for (let depth = 1; depth < level && list.lastElementChild; depth++) {
    const last: Element = list.lastElementChild
    const nested = last.lastElementChild
    list = nested?.matches(lists) ? nested : last.appendChild(document.createElement(kind))
  }
  list.append(item)
}

/** Turns the text of an item into a task. Nested lists stay behind it, since a task only holds text. */
function makeTask(item: Element, isDone: boolean): void {
  const task = document.createElement('div')
  task.dataset['type'] = TASK_NODE
  task.setAttribute('completed', String(isDone))

  const behind = [...item.children].find(child => child.matches(lists))
  while (item.firstChild && item.firstChild !== behind) task.append(item.firstChild)
  for (const block of task.querySelectorAll('p, div, label')) block.replaceWith(...block.childNodes)
  item.prepend(task)
}
