import type { MarkupNode } from '@/shared/pageHtml'
import { parseMarkup } from './parseMarkup'

interface OlderElement extends MarkupNode {
  innerHTML: string
  outerHTML: string
  textContent: string
  getAttribute(name: string): string | null
  querySelector(selector: string): OlderElement | null
  querySelectorAll(selector: string): Iterable<OlderElement>
}

/**
 * Pages of earlier versions had labels, callouts and task lists as elements of their own. Today a label is text, a
 * callout a quote that begins with its kind, and a task the first line of a list item.
 */
export function replaceOlderElements(html: string, nameOfLabel: (id: string) => string | undefined): string {
  if (!/<hashtag|<details|data-type=["']taskList/.test(html)) return html
  const body = parseMarkup(html) as OlderElement

  for (const label of body.querySelectorAll('hashtag')) {
    const id = label.getAttribute('id')
    label.outerHTML = id ? `#${nameOfLabel(id) ?? id}` : ''
  }
  // From the innermost to the outermost: a changed element takes what it holds along.
  for (const callout of [...body.querySelectorAll('details')].reverse()) {
    const summary = callout.querySelector('summary')
    const kind = summary?.getAttribute('type') ?? callout.getAttribute('type') ?? 'info'
    const isOpen = (summary?.getAttribute('open') ?? callout.getAttribute('open')) !== 'false'
    const content =
      callout.querySelector('[data-type="detailsContent"]')?.innerHTML ??
      callout.innerHTML.replace(summary?.outerHTML ?? '', '')
    const title = `<p>[!${kind}]${isOpen ? '+' : '-'} ${summary?.innerHTML ?? ''}</p>`
    callout.outerHTML = `<blockquote>${title}${content}</blockquote>`
  }
  for (const item of [...body.querySelectorAll('ul[data-type="taskList"] > li')].reverse()) {
    const isDone = item.getAttribute('data-checked') === 'true'
    const line = item.querySelector('p')?.innerHTML ?? item.textContent
    const nested = item.querySelector('ul, ol')?.outerHTML ?? ''
    item.innerHTML = `<div data-type="taskItemContent" completed="${isDone}">${line}</div>${nested}`
  }
  return body.innerHTML
}
