import type { LegacyRecord } from './LegacyRecord'
import { taskListItemHtml } from './taskListItemHtml'

const emptyParagraphs = /^(?:<p>(?:<br\/?>)*<\/p>)+$/
const listAttribute = / data-type="taskList"/g
const checkbox = '<label><input type="checkbox"><span></span></label>'
const taskListItem = new RegExp(
  `<li data-checked="([A-Za-z]+)" data-type="taskItem">${checkbox}<div><p>(.+?)</p></div></li>`,
  'g',
)

export function isEmptyDescription(description: string | null | undefined): boolean {
  return !description || emptyParagraphs.test(description)
}

/** The content of the page that a description becomes. Its check lists become tasks. */
export function descriptionToPageContent({ description }: Pick<LegacyRecord, 'description'>): string {
  return (description ?? '')
    .replace(listAttribute, '')
    .replace(taskListItem, (_item, checked: string, text: string) =>
      taskListItemHtml({ id: crypto.randomUUID(), text, completed: checked === 'true' }),
    )
}
