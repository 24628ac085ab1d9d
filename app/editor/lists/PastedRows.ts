import { Extension } from '@tiptap/core'
import { Fragment, type Node, type Slice } from '@tiptap/pm/model'
import { Plugin, PluginKey, type Selection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { isList } from '@/shared/pageHtml'
import { isInList } from './insertBesideList'
import { asPasted, copiedHere } from '../paste/pasting'
import { linesLike } from './PastedLines'

/**
 * Whole lines that were copied here with their line break (Shift+ArrowDown) go above the line at whose start they are
 * pasted, or take the place of other whole lines. The engine would write the first of them into that line: an open task
 * would become done because the one below is, and would take over its date.
 */
export const PastedRows = Extension.create({
  name: 'pastedRows',
  addProseMirrorPlugins: () => [new Plugin({ key: new PluginKey('pastedRows'), props: { handlePaste } })],
})

function handlePaste({ dispatch, state }: EditorView, { clipboardData }: ClipboardEvent, slice: Slice): boolean {
  const { selection, tr } = state
  if (!endsWithLineBreak(slice) || !copiedHere.test(clipboardData?.getData('text/html') ?? '')) return false
  if (hasWholeLines(selection)) tr.deleteSelection()
  const { $from, empty } = tr.selection
  const isText = $from.parent.isTextblock && $from.parent.content.size > 0 && !$from.parent.type.spec.code
  if (!empty || !isText || $from.parentOffset > 0) return false

  const blocks = withoutLastLine(slice.content).content.map(withWholeItems)
  const { listItem } = state.schema.nodes
  const rows = isInList($from)
    ? blocks.flatMap(block => {
        if (isList(block.type)) return block.children
        return block.type.name === 'paragraph' ? listItem!.create(null, linesLike($from, [block])) : block
      })
    : blocks
  const $line = tr.doc.resolve(isInList($from) ? $from.before(-1) : $from.before())
  const isFitting = $line.parent.canReplace($line.index(), $line.index(), Fragment.from(rows))
  if (!rows.length || !isFitting || !rows.every(isValid)) return false
  dispatch(asPasted(tr.insert($line.pos, rows)))
  return true
}

function hasWholeLines({ $from, $to }: Selection): boolean {
  return !$from.sameParent($to) && $from.parentOffset === 0 && $to.parentOffset === 0 && $to.parent.isTextblock
}

function endsWithLineBreak({ content, openEnd }: Slice): boolean {
  let last = content.lastChild
  for (let depth = 1; depth < openEnd; depth++) last = last?.lastChild ?? null
  return openEnd > 0 && last !== null && last.isTextblock && last.content.size === 0 && last !== content.firstChild
}

function withoutLastLine(content: Fragment): Fragment {
  const last = content.lastChild!
  const rest = last.isTextblock ? Fragment.empty : withoutLastLine(last.content)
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
