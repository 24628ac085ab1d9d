import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { NodeSelection, Plugin, PluginKey, TextSelection, type Selection, type Transaction } from '@tiptap/pm/state'
import { changeDocumentTo } from '../content/changeDocumentTo'
import { copiedHere } from './pasting'

/** Marks a change that brings back what was in the page before, with its ids. */
export const comesBack = 'comesBack'

/** The page before something was cut, until anything else happens in it. Of a picture alone there is none. */
interface Cut {
  doc: Node
  selection: Selection
}

/**
 * What is cut and pasted back at once stands as before. Otherwise a selection from a list into code, for example, would
 * come back in another order, since the rest of the code has joined the list.
 */
export const PastedBack = Extension.create({
  name: 'pastedBack',
  // Comes before all others that paste.
  priority: 2000,

  addProseMirrorPlugins() {
    const plugin: Plugin<Cut | null> = new Plugin({
      key: new PluginKey('pastedBack'),
      state: {
        init: (): Cut | null => null,
        apply(transaction, cut, { doc, selection }) {
          if (transaction.getMeta('uiEvent') === 'cut')
            return selection instanceof NodeSelection ? null : { doc, selection }
          const follows: unknown = (transaction.getMeta('appendedTransaction') as Transaction | undefined)?.getMeta(
            'uiEvent',
          )
          return follows === 'cut' || !(transaction.docChanged || transaction.selectionSet) ? cut : null
        },
      },
      props: {
        handlePaste(view, { clipboardData }) {
          const cut = plugin.getState(view.state)
          if (!cut || !copiedHere.test(clipboardData?.getData('text/html') ?? '')) return false
          const text = view.someProp('clipboardTextSerializer', write => write(cut.selection.content(), view))
          // Without text, nothing tells whether this is what was cut.
          if (!text?.trim() || text !== clipboardData!.getData('text/plain').replaceAll('\r', '')) return false

          const { tr } = view.state
          changeDocumentTo(tr, cut.doc)
          tr.setSelection(TextSelection.near(tr.doc.resolve(cut.selection.to), -1))
          view.dispatch(tr.scrollIntoView().setMeta('paste', true).setMeta('uiEvent', 'paste').setMeta(comesBack, true))
          return true
        },
      },
    })
    return [plugin]
  },
})
