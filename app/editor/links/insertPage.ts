import type { Editor } from '@tiptap/core'
import { Fragment, type Node } from '@tiptap/pm/model'
import { blocksWithId } from '@/shared/pageHtml'

/** Puts the blocks of a page at a place in a line. They are copies, and get ids of their own. */
export function insertPage(editor: Editor, position: number, page: Node): void {
  editor.chain().insertContentAt(position, withoutIds(page).content).scrollIntoView().run()
  editor.view.focus()
}

function withoutIds(node: Node): Node {
  const attributes = blocksWithId.includes(node.type.name) ? { ...node.attrs, id: null } : node.attrs
  const content = node.inlineContent ? node.content : Fragment.from(node.children.map(withoutIds))
  return node.type.create(attributes, content, node.marks)
}
