import type { PageHtml } from '../../records'
import { taskElementPattern } from '../patterns'

const idPattern = / id="([^"]*)"/

/**
 * Gives the tasks of a copy the ids that those with the same words have in a page: each device gives its own ids to what it
 * reads from a file or a template.
 */
export function withTasksOf(page: PageHtml, copy: PageHtml): PageHtml {
  const free = new Map<string, string[]>()
  for (const [, attributes = '', text = ''] of page.matchAll(taskElementPattern)) {
    const id = idPattern.exec(attributes)?.[1] ?? ''
    free.set(text, [...(free.get(text) ?? []), id])
  }
  return copy.replace(taskElementPattern, (task: string, _attributes: string, text: string = '') => {
    const id = free.get(text)?.shift()
    return id ? task.replace(idPattern, ` id="${id}"`) : task
  })
}
