import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { TASK_NODE } from '@/shared/pageHtml'

export interface FoundTask {
  node: Node
  pos: number
}

export function findTask({ state }: Editor, id: string): FoundTask | null {
  let found: FoundTask | null = null
  state.doc.descendants((node, pos) => {
    if (!found && node.type.name === TASK_NODE && node.attrs.id === id) found = { node, pos }
    return !found && !node.isTextblock
  })
  return found
}
