import type { Editor } from '@tiptap/core'
import { TASK_NODE } from '@/shared/pageHtml'
import { MAKES_OWN_LIST } from '../lists/JoinedLists'

const entered = ['bulletList', 'orderedList', 'listItem']
const converted = ['paragraph', 'heading']

/** Turns each selected line with text into a task. `keepTasksInLists` then puts lists around them. */
export function convertSelectionToTasks(editor: Editor): true {
  const { doc, selection, schema, tr } = editor.state
  doc.nodesBetween(selection.from, selection.to, (node, pos) => {
    if (converted.includes(node.type.name) && node.textContent) tr.setNodeMarkup(pos, schema.nodes[TASK_NODE])
    return entered.includes(node.type.name)
  })
  if (tr.docChanged) editor.view.dispatch(tr.setMeta(MAKES_OWN_LIST, true).scrollIntoView())
  return true
}
