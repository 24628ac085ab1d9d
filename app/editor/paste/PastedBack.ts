import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { NodeSelection, Plugin, PluginKey, TextSelection, type EditorState, type Selection } from '@tiptap/pm/state'
import { causeOf } from '../causeOf'
import { changeDocumentTo } from '../content/changeDocumentTo'
import { withoutSigns, wordsOf } from './copiedLines'
import { asPasted, copiedHere } from './pasting'

/** Marks a change that brings back what was in the page before, with its ids. */
export const comesBack = 'comesBack'

/**
 * The page when something was copied, or before it was cut, until anything else happens in it. Of a picture alone there
 * is none.
 */
interface Taken {
  doc: Node
  selection: Selection
}

function isUnchanged({ doc, selection }: EditorState, copied: Taken): boolean {
  return !(selection instanceof NodeSelection) && selection.eq(copied.selection) && doc.eq(copied.doc)
}

/** Whether the clipboard has what was selected then. Without text, nothing tells. */
function isCopyOf({ selection }: Taken, clipboard: DataTransfer | null): boolean {
  if (!clipboard || !copiedHere.test(clipboard.getData('text/html'))) return false
  const words = wordsOf(selection.content())
  return words.trim() !== '' && words === withoutSigns(clipboard.getData('text/plain')).replaceAll('\r', '')
}

/**
 * What is pasted over itself, or is cut and pasted back at once, stands as before. Otherwise a selection from a list into code, for example, would
 * come back in another order, since the rest of the code has joined the list.
 */
export const PastedBack = Extension.create({
  name: 'pastedBack',
  // Comes before all others that paste.
  priority: 2000,

  addProseMirrorPlugins() {
    let copied: Taken | null = null
    const plugin: Plugin<Taken | null> = new Plugin({
      key: new PluginKey('pastedBack'),
      state: {
        init: (): Taken | null => null,
        apply(transaction, cut, { doc, selection }) {
          if (transaction.getMeta('uiEvent') === 'cut')
            return selection instanceof NodeSelection ? null : { doc, selection }
          const followsCut = causeOf(transaction).getMeta('uiEvent') === 'cut'
          return followsCut || !(transaction.docChanged || transaction.selectionSet) ? cut : null
        },
      },
      props: {
        handleDOMEvents: {
          copy: ({ state: { doc, selection } }) => void (copied = { doc, selection }),
        },
        handlePaste(view, { clipboardData }) {
          if (copied && isUnchanged(view.state, copied) && isCopyOf(copied, clipboardData)) {
            view.dispatch(view.state.tr.setSelection(TextSelection.near(copied.selection.$to, -1)).scrollIntoView())
            return true
          }
          const cut = plugin.getState(view.state)
          if (!cut || !isCopyOf(cut, clipboardData)) return false

          const { tr } = view.state
          changeDocumentTo(tr, cut.doc)
          tr.setSelection(TextSelection.near(tr.doc.resolve(cut.selection.to), -1))
          view.dispatch(asPasted(tr, { isFinished: true }).setMeta(comesBack, true))
          return true
        },
      },
    })
    return [plugin]
  },
})
