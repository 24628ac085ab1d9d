import { TASK_NODE } from '@/shared/pageHtml'

const foreignLine = /\bmso-list:\s*l\d+ level(\d)/
const lists = 'ul, ol'

/**
 * Word processors copy the lines of a list as paragraphs that begin with a drawn sign, and other programs the tasks of
 * one with a box in front. Both become what they show.
 */
export function readForeignLists(html: string): string {
  if (!/\bmso-list:|\btype=["']?checkbox/i.test(html)) return html
  const { body } = new DOMParser().parseFromString(html, 'text/html')

  for (const blank of body.querySelectorAll('o\\:p')) blank.remove()
  for (const line of body.querySelectorAll('p')) moveIntoList(line)
  for (const box of body.querySelectorAll<HTMLInputElement>('li input[type="checkbox"]')) makeTask(box)
  return body.innerHTML
}

function moveIntoList(line: HTMLElement): void {
  const level = Number(foreignLine.exec(line.getAttribute('style') ?? '')?.[1] ?? 0)
  if (level === 0) return
  const sign = line.querySelector('[style*="mso-list:Ignore"]')
  const kind = /^\s*\w+[.)]/.test(sign?.textContent ?? '') ? 'ol' : 'ul'
  sign?.remove()

  let list = line.previousElementSibling
  if (!list?.matches(level === 1 ? kind : lists)) {
    list = document.createElement(kind)
    line.before(list)
  }
  for (let depth = 1; depth < level && list.lastElementChild; depth++) {
    const item: Element = list.lastElementChild
    const nested = item.lastElementChild
    list = nested?.matches(lists) ? nested : item.appendChild(document.createElement(kind))
  }
  const item = list.appendChild(document.createElement('li'))
  item.append(line)
}

/** A task holds words only; lists below it stay behind it. */
function makeTask(box: HTMLInputElement): void {
  const item = box.closest('li')!
  const task = document.createElement('div')
  task.dataset['type'] = TASK_NODE
  task.setAttribute('completed', String(box.hasAttribute('checked')))
  box.remove()

  const behind = [...item.children].find(child => child.matches(lists))
  while (item.firstChild && item.firstChild !== behind) task.append(item.firstChild)
  for (const block of task.querySelectorAll('p, div, label')) block.replaceWith(...block.childNodes)
  item.prepend(task)
}
