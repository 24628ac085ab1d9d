import { Extension } from '@tiptap/core'
import { NodeSelection, Plugin, PluginKey, TextSelection, type EditorState } from '@tiptap/pm/state'
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view'

const embeds = new Set([
  'inlineKatex',
  'blockKatex',
  'mermaid-component',
  'youtube',
  'image',
  'imageComponent',
  'jira-issue',
  'table',
])

/** What the decoration of an element within a line says if nothing else is selected. */
export interface SelectedAlone {
  isSelectedAlone: boolean
}

/** The browser only highlights selected text. This highlights the images, formulas, tables and the like in a selection. */
export const SelectedEmbeds = Extension.create({
  name: 'selectedEmbeds',
  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey('selectedEmbeds'),
      props: {
        decorations,
        handleTextInput: (view, _from, _to, text) => writeBelow(view, text),
      },
    }),
  ],
})

/**
 * What is typed while a whole block is selected goes to the line below. The engine would replace the block by the
 * letter. That happens easily: a diagram is selected after its dialog closes, and an image after a click.
 */
export function writeBelow({ state, dispatch }: EditorView, text: string): boolean {
  const { schema, selection, tr } = state
  if (!(selection instanceof NodeSelection) || !selection.node.isBlock || !selection.node.isAtom) return false
  const { to } = selection
  const below = selection.$to.nodeAfter
  const isEmptyLine = below?.type.name === 'paragraph' && below.content.size === 0
  if (!isEmptyLine) tr.insert(to, schema.nodes.paragraph!.create())
  tr.insertText(text, to + 1).setSelection(TextSelection.create(tr.doc, to + 1 + text.length))
  dispatch(tr.scrollIntoView())
  return true
}

function decorations({ doc, selection }: EditorState): DecorationSet | null {
  if (selection.empty || selection instanceof NodeSelection) return null
  const { from, to } = selection
  const marks: Decoration[] = []
  doc.nodesBetween(from, to, ({ type, nodeSize }, position) => {
    const end = position + nodeSize
    if (position < from || end > to) return
    const isSelectedAlone = position === from && end === to && type.isInline && !type.isText
    if (embeds.has(type.name)) marks.push(Decoration.node(position, end, { class: 'in-selection' }))
    else if (isSelectedAlone)
      marks.push(Decoration.node(position, end, {}, { isSelectedAlone } satisfies SelectedAlone))
  })
  return DecorationSet.create(doc, marks)
}
