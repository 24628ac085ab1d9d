import { isNodeActive, type Editor } from '@tiptap/core'
import type { EditorState, Transaction } from '@tiptap/pm/state'
import { ListItem } from '@/shared/pageHtml'
import { createListItemView } from './createListItemView'
import { liftLines, liftOutOfLists } from './liftLines'
import { joinLineAfter, joinLineBefore } from './joinLines'
import { toggleList } from './toggleList'

/** An item of a list, with its shortcuts. */
export const EditorListItem = ListItem.extend({
  addNodeView: () => createListItemView,

  addCommands: () => ({
    toggleBulletList: () => props => toggleList(props, 'bulletList'),
    toggleOrderedList: () => props => toggleList(props, 'orderedList'),
  }),

  addKeyboardShortcuts() {
    const { editor, name } = this
    return {
      ...this.parent?.(),
      Enter: () => breakSelectedLines(editor) || editor.commands.splitListItem(name),
      Tab: () => isNodeActive(editor.state, name) && editor.chain().command(joinListBefore).sinkListItem(name).run(),
      'Shift-Tab': () => isNodeActive(editor.state, name) && liftLines(editor),
      Backspace: () => {
        const start = startOfLine(editor.state)
        return start !== null && (joinLineBefore(editor, start) || liftFirstLine(editor, start))
      },
      Delete: () => isAtEndOfLine(editor.state) && joinLineAfter(editor),
    }
  },
})

/** Enter with several lines selected replaces them by a line break. The engine only does so within one line. */
function breakSelectedLines({ state: { selection, tr }, view }: Editor): boolean {
  const { $from, $to, from, to } = selection
  if ($from.sameParent($to) || $from.node(-1)?.type.name !== 'listItem') return false
  view.dispatch(tr.delete(from, to).split(from, 2).scrollIntoView())
  return true
}

/**
 * Tab puts an item below the item before it. The first item of a list has none, so its list is first joined with a list
 * directly above.
 */
function joinListBefore({ tr }: { tr: Transaction }): boolean {
  const { $from, empty } = tr.selection
  const depth = $from.depth - 2
  if (!empty || $from.parentOffset > 0 || depth < 1 || $from.index(depth) > 0) return true

  const start = $from.before(depth)
  if (tr.doc.resolve(start).nodeBefore?.type === $from.node(depth).type) tr.join(start)
  return true
}

/**
 * Backspace at the start of the first item takes it out of the list, with its nested lists. The engine would select the
 * block above the list, and the next key would delete that.
 */
function liftFirstLine({ state: { tr }, view }: Editor, start: number): boolean {
  const isFirst = tr.doc.resolve(start).nodeBefore === null
  const isLifted = isFirst && liftOutOfLists(tr)
  if (isLifted) view.dispatch(tr.scrollIntoView())
  return isLifted
}

/** The position before the item if the caret is at the start of its text, otherwise null. */
function startOfLine({ selection }: EditorState): number | null {
  const { $from, empty } = selection
  const isAtStart = empty && $from.parentOffset === 0 && $from.index(-1) === 0
  return isAtStart && $from.node(-1)?.type.name === 'listItem' ? $from.before(-1) : null
}

function isAtEndOfLine({ selection }: EditorState): boolean {
  const { $from, empty } = selection
  const isAtEnd = empty && $from.parentOffset === $from.parent.content.size
  return isAtEnd && $from.node(-1)?.type.name === 'listItem'
}
