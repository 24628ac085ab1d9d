import { Extension } from '@tiptap/core'
import { Plugin, PluginKey, type EditorState } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { isList } from '@/shared/pageHtml'

/**
 * Marks the list that is written in: a letter then concerns its own line only. In all lists at once this costs more
 * than it saves.
 */
export const EditedList = Extension.create({
  name: 'editedList',
  addProseMirrorPlugins: () => [new Plugin({ key: new PluginKey('editedList'), props: { decorations } })],
})

function decorations({ doc, selection: { $head } }: EditorState): DecorationSet | null {
  if ($head.depth === 0 || !isList($head.node(1).type)) return null
  return DecorationSet.create(doc, [Decoration.node($head.before(1), $head.after(1), { class: 'edited' })])
}
