import { Extension } from '@tiptap/core'
import { NodeSelection, Plugin, PluginKey, type EditorState } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'

const embeds = new Set([
  'inlineKatex',
  'blockKatex',
  'mermaid-component',
  'youtube',
  'image',
  'imageComponent',
  'jira-issue',
])

/** The browser marks selected text only; this marks what else a selection holds. */
export const SelectedEmbeds = Extension.create({
  name: 'selectedEmbeds',
  addProseMirrorPlugins: () => [new Plugin({ key: new PluginKey('selectedEmbeds'), props: { decorations } })],
})

function decorations({ doc, selection }: EditorState): DecorationSet | null {
  if (selection.empty || selection instanceof NodeSelection) return null
  const marks: Decoration[] = []
  doc.nodesBetween(selection.from, selection.to, ({ type, nodeSize }, position) => {
    if (embeds.has(type.name)) marks.push(Decoration.node(position, position + nodeSize, { class: 'in-selection' }))
  })
  return DecorationSet.create(doc, marks)
}
