import type { Editor } from '@tiptap/core'
import type { TaskNodeAttributes } from '@/entities/task/TaskEntityService'

/** Attributes that are not given stay; those that stay the same are no change that could be undone. */
export function changeTask({ state, view }: Editor, position: number, change: Partial<TaskNodeAttributes>): void {
  const { tr } = state
  const current = state.doc.nodeAt(position)?.attrs ?? {}
  for (const [name, value] of Object.entries(change)) {
    if (value !== undefined && value !== current[name]) tr.setNodeAttribute(position, name, value)
  }
  if (tr.docChanged) view.dispatch(tr)
}
