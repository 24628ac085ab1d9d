import type { Editor, Range } from '@tiptap/core'
import { TASK_NODE } from '@/shared/pageHtml'

/** Makes a task of the text behind the command, on a line of its own. `keepTasksInLists` puts it into a list. */
export function insertTask({ state: { tr, schema }, view }: Editor, { from, to }: Range): void {
  const task = schema.nodes[TASK_NODE]!
  const $from = tr.delete(from, to).doc.resolve(from)
  const isInList = $from.node(-1).type.name === 'listItem'

  if ($from.parentOffset === 0) tr.setNodeMarkup($from.before(), task, {})
  else if (isInList) tr.split(from, 2, [null, { type: task }])
  else tr.split(from, 1, [{ type: task }])
  view.dispatch(tr.scrollIntoView())
}
