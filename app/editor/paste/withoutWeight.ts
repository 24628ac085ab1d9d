import { Fragment, type Node } from '@tiptap/pm/model'

/**
 * Leaves out bold that a heading or header cell has as a whole. They are bold by themselves, and the styles of most web
 * sites say so once more.
 */
export function withoutWeight(node: Node, isInHeader = false): Node {
  const isHeader = isInHeader || ['heading', 'tableHeader'].includes(node.type.name)
  if (node.isLeaf) return node
  if (!node.isTextblock) return node.copy(Fragment.from(node.children.map(child => withoutWeight(child, isHeader))))
  const bold = node.type.schema.marks.bold!
  const isBold = isHeader && node.children.every(({ marks, text }) => bold.isInSet(marks) || text?.trim() === '')
  return isBold ? node.copy(Fragment.from(node.children.map(part => part.mark(bold.removeFromSet(part.marks))))) : node
}
