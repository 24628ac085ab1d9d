import { redoNoScroll, undoNoScroll } from '@tiptap/pm/history'
import type { Node } from '@tiptap/pm/model'
import type { EditorState, Transaction } from '@tiptap/pm/state'
import { blocksWithId } from '@/shared/pageHtml'
import { changeDocumentTo } from '../content/changeDocumentTo'
import { comesFromElsewhere, historyKey } from './OthersLines'

/**
 * Another program can take back what was written here, as `git stash` does, or bring it again. Where undo or redo leads
 * exactly to the text of its change, that counts as undone or redone. Otherwise the next undo would take back once more what
 * is gone, and so double a line or remove a letter of another.
 */
export function followHistory(change: Transaction, state: EditorState): void {
  if (saysTheSame(state.doc, change.doc)) return
  for (const command of [undoNoScroll, redoNoScroll]) {
    let reached = state.reconfigure({ plugins: [historyKey.get(state)!] })
    const apply = (transaction: Transaction) => (reached = reached.apply(transaction))
    while (command(reached, apply)) {
      if (!saysTheSame(reached.doc, change.doc)) continue
      const rest = comesFromElsewhere(reached.tr)
      changeDocumentTo(rest, change.doc)
      apply(rest)
      change.setMeta(historyKey, {
        redo: command === redoNoScroll,
        historyState: historyKey.getState(reached) as unknown,
      })
      return
    }
  }
}

/** Apart from what no file has: ids, and an empty line at the end. */
function saysTheSame(page: Node, other: Node): boolean {
  return isSame(withoutLastLine(page), withoutLastLine(other))
}

function withoutLastLine(page: Node): Node {
  const { childCount, lastChild } = page
  const isEmpty = childCount > 1 && lastChild!.type.name === 'paragraph' && !lastChild!.childCount
  return isEmpty ? page.cut(0, page.content.size - lastChild!.nodeSize) : page
}

function isSame(one: Node, other: Node): boolean {
  if (one === other) return true
  if (one.nodeSize !== other.nodeSize || one.childCount !== other.childCount || one.text !== other.text) return false
  const id = blocksWithId.includes(one.type.name) && { id: one.attrs.id as unknown }
  const hasSameMarkup = one.hasMarkup(other.type, { ...other.attrs, ...id }, other.marks)
  return hasSameMarkup && one.children.every((child, at) => isSame(child, other.child(at)))
}
