import { Extension } from '@tiptap/core'
import { Plugin, PluginKey, type EditorState } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { isList } from '@/shared/pageHtml'

/**
 * Marks the list with the caret by a class. The stylesheet then lets the browser lay out only the changed line after a
 * key, not the whole list. For all lists at once this would cost more than it saves.
 */
export const EditedList = Extension.create({
  name: 'editedList',
  addProseMirrorPlugins: () => [new Plugin({ key: new PluginKey('editedList'), props: { decorations } })],
})

function decorations({ doc, selection: { $head } }: EditorState): DecorationSet | null {
  if ($head.depth === 0 || !isList($head.node(1).type)) return null
  return DecorationSet.create(doc, [Decoration.node($head.before(1), $head.after(1), { class: 'edited' })])
}
