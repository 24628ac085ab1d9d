import type { Editor } from '@tiptap/core'
import { Fragment, type Node } from '@tiptap/pm/model'
import { blocksWithId } from '@/shared/pageHtml'
import { insertBlocks } from '../embeds/insertBlocks'
import { fitsIntoList } from '../lists/fitsIntoList'
import { isInList } from '../lists/insertBesideList'

/** Inserts the content of a page, such as a template, at a place in a line. The blocks are copies and get new ids. */
export function insertPage(editor: Editor, position: number, page: Node): void {
  const { content, children } = withoutIds(page)
  const { doc, tr } = editor.state
  if (isInList(doc.resolve(position)) && !fitsIntoList(children)) {
    insertBlocks(tr, children, { from: position, to: position })
    editor.view.dispatch(tr.scrollIntoView())
  } else editor.chain().insertContentAt(position, content).scrollIntoView().run()
  editor.view.focus()
}

function withoutIds(node: Node): Node {
  const attributes = blocksWithId.includes(node.type.name) ? { ...node.attrs, id: null } : node.attrs
  const content = node.inlineContent ? node.content : Fragment.from(node.children.map(withoutIds))
  return node.type.create(attributes, content, node.marks)
}
