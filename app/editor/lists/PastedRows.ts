import { Extension } from '@tiptap/core'
import { Fragment, type Node, type Slice } from '@tiptap/pm/model'
import { Plugin, PluginKey, type Selection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { isList } from '@/shared/pageHtml'
import { isInList } from './insertBesideList'
import { isWritten } from '../paste/markdown/isWritten'
import { asPasted } from '../paste/pasting'
import { standsApart } from '../paste/standsApart'
import { linesLike } from './PastedLines'

/**
 * Lines, lists, quotes and code go above the line at whose start they are pasted, or take the place of other whole lines.
 * Only a last line without its line break goes on with the words there. The engine would write the first of them into that
 * line: an open task would become done because the one below is, and would take over its date.
 */
export const PastedRows = Extension.create({
  name: 'pastedRows',
  addProseMirrorPlugins: () => [new Plugin({ key: new PluginKey('pastedRows'), props: { handlePaste } })],
})

function handlePaste({ dispatch, state }: EditorView, { clipboardData }: ClipboardEvent, slice: Slice): boolean {
  const { selection, tr } = state
  const { content } = slice
  const line = lastLine(slice)
  const isEnded = line?.content.size === 0
  const isApart = !isEnded && standsApart(content.lastChild) && !isWritten(clipboardData)
  const above = isApart ? content : withoutLine(content, line)
  if (above.size === 0) return false
  if (hasWholeLines(selection)) tr.deleteSelection()
  const { $from, empty } = tr.selection
  const isText = $from.parent.isTextblock && $from.parent.content.size > 0 && !$from.parent.type.spec.code
  if (!empty || !isText || $from.parentOffset > 0) return false

  const blocks = above.content.map(withWholeItems)
  const { listItem } = state.schema.nodes
  const rows = isInList($from)
    ? blocks.flatMap(block => {
        if (isList(block.type)) return block.children
        return block.type.name === 'paragraph' ? listItem!.create(null, linesLike($from, [block])) : block
      })
    : blocks
  const $line = tr.doc.resolve(isInList($from) ? $from.before(-1) : $from.before())
  const isFitting = $line.parent.canReplace($line.index(), $line.index(), Fragment.from(rows))
  if (!isFitting || !rows.every(isValid)) return false
  tr.insert($line.pos, rows)
  if (!isApart) tr.insert(tr.selection.from, line!.content)
  dispatch(asPasted(tr))
  return true
}

function hasWholeLines({ $from, $to }: Selection): boolean {
  return !$from.sameParent($to) && $from.parentOffset === 0 && $to.parentOffset === 0 && $to.parent.isTextblock
}

/** The line with which it ends, and which can go on. It is empty behind a line break. Cells have none. */
function lastLine({ content, openEnd }: Slice): Node | null {
  let last = content.lastChild
  if (last?.type.spec.tableRole) return null
  for (let depth = 1; depth < openEnd; depth++) last = last?.lastChild ?? null
  return openEnd > 0 && last?.isTextblock && !last.type.spec.code ? last : null
}

function withoutLine(content: Fragment, line: Node | null): Fragment {
  const last = content.lastChild
  if (!line || !last) return Fragment.empty
  const rest = last === line ? Fragment.empty : withoutLine(last.content, line)
  const others = content.cut(0, content.size - last.nodeSize)
  return rest.size > 0 ? others.addToEnd(last.copy(rest)) : others
}

/** Of the item in which the selection began, only the nested list may have been copied. Its items take its place. */
function withWholeItems(block: Node): Node {
  if (!isList(block.type)) return block
  const items = block.children.flatMap(item => {
    const [first, ...others] = item.children
    return first && isList(first.type) ? [first, ...others].flatMap(list => withWholeItems(list).children) : item
  })
  return block.copy(Fragment.from(items))
}

function isValid(block: Node): boolean {
  return block.type.validContent(block.content) && block.children.every(isValid)
}
