import { Extension } from '@tiptap/core'
import { Fragment, Slice, type Node } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { toParagraphs } from './markdown/toParagraphs'
import { asPasted } from './pasting'

/**
 * Where anything fails while a text is pasted, its lines come in as they are. The browser, which pastes what the editor has
 * not taken, would make one line of them.
 */
export const PastedAnyway = Extension.create({
  name: 'pastedAnyway',

  addProseMirrorPlugins() {
    let begun: { event: Event; doc: Node } | null = null

    function pasteLines(view: EditorView, event: ClipboardEvent): void {
      const text = event.clipboardData?.getData('text/plain')
      const isLeft = begun?.event === event && !event.defaultPrevented && view.editable && !view.composing
      if (!isLeft || !text) return
      const { doc, schema, tr } = view.state
      // What came in before it failed is not pasted twice.
      if (doc === begun!.doc) {
        tr.replaceSelection(Slice.maxOpen(Fragment.from(toParagraphs(text, schema))))
        view.dispatch(asPasted(tr, { isFinished: true }))
      }
      event.preventDefault()
    }

    return [
      new Plugin({
        key: new PluginKey('pastedAnyway'),
        props: { handleDOMEvents: { paste: ({ state: { doc } }, event) => void (begun = { event, doc }) } },
        // Asked after the editor itself.
        view(view) {
          const listener = (event: ClipboardEvent) => pasteLines(view, event)
          view.dom.addEventListener('paste', listener)
          return { destroy: () => view.dom.removeEventListener('paste', listener) }
        },
      }),
    ]
  },
})
