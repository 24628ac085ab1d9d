import { Extension, type Editor } from '@tiptap/core'
import type { ResolvedPos } from '@tiptap/pm/model'
import { Plugin, PluginKey, Selection, TextSelection } from '@tiptap/pm/state'
import { cellAround } from '@tiptap/pm/tables'
import type { EditorView } from '@tiptap/pm/view'
import { TASK_NODE } from '@/shared/pageHtml'
import { useRootStore } from '@/store'
import type { EditorContext } from '../EditorContext'
import { isInList } from '../lists/insertBesideList'
import { joinLineAfter, joinListAbove } from '../lists/joinLines'
import { convertSelectionToTasks } from '../selection/convertSelectionToTasks'
import { findTask } from '../tasks/findTask'
import { enterBlock } from './enterBlock'
import { moveBlock } from './moveBlock'
import { moveSelectionToNewPage } from './moveSelectionToNewPage'

const THIRD_BUTTON = 2

/** Shortcuts that do not belong to one kind of block. */
export function createKeyboardUtils(context: EditorContext) {
  const { events, entities } = context.services

  function leaveEditor(): boolean {
    events.emit('editor:blur')
    useRootStore().mutations.userForcedBlur(true)
    return true
  }

  function makeTasks(editor: Editor): boolean {
    if (!editor.schema.nodes[TASK_NODE]) return false
    if (!editor.state.selection.empty) return convertSelectionToTasks(editor)
    const { $from } = editor.state.selection
    if ($from.node(-1)?.type.name === 'listItem') return addTaskToList(editor, $from)

    const id = crypto.randomUUID()
    editor.commands.insertContent(entities.task.createTaskHtml(id))
    const task = findTask(editor, id)
    return task !== null && editor.commands.setTextSelection(task.pos + 1)
  }

  return Extension.create({
    name: 'keyboardUtils',

    addKeyboardShortcuts() {
      const { editor } = this
      return {
        Enter: () => answerInQuote(editor),
        Backspace: () => joinListAbove(editor) || joinInQuote(editor) || enterBlock(editor, -1),
        Delete: () => isBelowAll(editor) || joinListBelow(editor) || enterBlock(editor, 1),
        'Alt-Shift-ArrowUp': () => moveBlock(editor, 'up'),
        'Alt-Shift-ArrowDown': () => moveBlock(editor, 'down'),
        'Mod-Shift-z': () => redo(editor),
        'Mod-Shift-я': () => redo(editor),
        Escape: leaveEditor,
        'Alt-d': () => moveSelectionToNewPage(editor, context),
        'Alt-t': () => makeTasks(editor),
      }
    },

    addProseMirrorPlugins: () => [
      new Plugin({
        key: new PluginKey('keyboardUtils'),
        props: {
          handleDOMEvents: {
            // The fourth and fifth button of a mouse go back and forth in the tabs, and do nothing in the text.
            mousedown: (_view, event) => void (event.button > THIRD_BUTTON && event.preventDefault()),
            keydown: view => trustSelection(view),
          },
        },
      }),
    ],
  })
}

/**
 * When the caret is at the start of the page shortly after that got the focus, the engine takes this for a mistake of the
 * browser, and puts it back. After a key such as Ctrl+Home it is none.
 */
function trustSelection(view: EditorView): void {
  const { input } = view as unknown as { input: { lastFocus: number } }
  input.lastFocus = 0
}

/**
 * Always returns true. Otherwise, with nothing left to redo, the engine would take Ctrl+Shift+Z for Ctrl+Z and undo
 * something.
 */
function redo(editor: Editor): true {
  editor.commands.redo()
  return true
}

/** In a list, the empty line at the caret becomes the task, or a task is added below the line. */
function addTaskToList(editor: Editor, position: ResolvedPos): boolean {
  if (position.parent.content.size === 0) return editor.commands.setNode(TASK_NODE)
  const { schema, tr } = editor.state
  const end = position.after(-1)
  tr.insert(end, schema.nodes.listItem!.create(null, schema.nodes[TASK_NODE]!.create()))
  editor.view.dispatch(tr.setSelection(TextSelection.create(tr.doc, end + 2)).scrollIntoView())
  return true
}

/**
 * Enter in an empty line leaves the quote, also in its middle, so that one can answer there as in a mail. The engine
 * would only split the quote in two.
 */
function answerInQuote(editor: Editor): boolean {
  const { empty, $from } = editor.state.selection
  const isEmptyLine = empty && $from.parent.type.name === 'paragraph' && $from.parent.content.size === 0
  return isEmptyLine && $from.node(-1).type.name === 'blockquote' && editor.commands.lift('blockquote')
}

/**
 * Backspace at the start of a line in a quote joins it with the line above. The engine would take it out and split the
 * quote. Only an empty last line leaves the quote.
 */
function joinInQuote(editor: Editor): boolean {
  const { empty, $from } = editor.state.selection
  const quote = $from.node(-1)
  if (!empty || $from.parentOffset > 0 || quote?.type.name !== 'blockquote') return false
  const above = quote.maybeChild($from.index(-1) - 1)
  const leaves = $from.parent.content.size === 0 && $from.parent === quote.lastChild
  return above?.type === $from.parent.type && !leaves && editor.commands.joinBackward()
}

/** Whether the caret is in the empty last line of the page or a cell. The engine would go on above it, or elsewhere. */
function isBelowAll({ state: { doc, selection } }: Editor): boolean {
  const { empty, $from } = selection
  if (!empty || $from.depth === 0 || $from.parent.content.size > 0) return false
  const $cell = cellAround($from)
  const end = $cell ? $cell.pos + $cell.nodeAfter!.nodeSize : doc.content.size
  const next = Selection.findFrom(doc.resolve($from.after()), 1)
  return !next || next.from > end
}

/**
 * Delete at the end of a line above a list joins the first line of the list with it, also of a nested one. If the line
 * is empty, it is removed instead.
 */
function joinListBelow(editor: Editor): boolean {
  const { empty, $from } = editor.state.selection
  const { content, type } = $from.parent
  const isAtEnd = empty && content.size > 0 && $from.parentOffset === content.size
  return isAtEnd && ($from.depth === 1 || isInList($from)) && !type.spec.code && joinLineAfter(editor)
}
