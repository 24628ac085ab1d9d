import type { PageHtml } from '../../records'
import { taskElementPattern } from '../patterns'

const idPattern = / id="([^"]*)"/
const linkPattern = /<inline-document-link id="([^"]*)"(?: \w+="[^"]*")*? title="([^"]*)"/g

/**
 * Gives the links and tasks of a copy the ids that those with the same words have in a page: each device gives its own ids to
 * what it reads from a file or a template.
 */
export function withIdsOf(page: PageHtml, copy: PageHtml): PageHtml {
  const linked = new Map([...page.matchAll(linkPattern)].map(([, id, title]) => [title, id]))
  const relinked = copy.replace(linkPattern, (link: string, id: string, title: string) =>
    link.replace(idPattern, ` id="${linked.get(title) ?? id}"`),
  )
  const free = new Map<string, string[]>()
  for (const [, attributes = '', text = ''] of page.matchAll(taskElementPattern)) {
    const id = idPattern.exec(attributes)?.[1] ?? ''
    free.set(text, [...(free.get(text) ?? []), id])
  }
  return relinked.replace(taskElementPattern, (task: string, _attributes: string, text: string = '') => {
    const id = free.get(text)?.shift()
    return id ? task.replace(idPattern, ` id="${id}"`) : task
  })
}
