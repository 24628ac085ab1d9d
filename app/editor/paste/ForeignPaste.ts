import { Extension } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { readForeignLists } from './readForeignLists'

/** Has blocks of its own around what could be lines. */
const blocks = /\bdata-pm-slice\b|<t[dr]\b/i

/** Keeps the lines and lists of what other programs copy where the engine would lose them. */
export const ForeignPaste = Extension.create({
  name: 'foreignPaste',
  // Others take note of a paste before this one ends it.
  priority: 1,

  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey('foreignPaste'),
      props: {
        transformPastedHTML: html => keepLineBreaks(readForeignLists(html)),
        handleDOMEvents: {
          paste(view, event) {
            // The HTML of code editors is for show: its indents and empty lines are no text.
            const { clipboardData } = event
            if (!view.editable || !clipboardData?.types.includes('vscode-editor-data')) return false
            event.preventDefault()
            return view.pasteText(clipboardData.getData('text/plain'), event)
          },
        },
      },
    }),
  ],
})

/** Without a block around them, the words on both sides of a line break would become one. */
function keepLineBreaks(html: string): string {
  return /<br\b/i.test(html) && !blocks.test(html) ? `<div>${html}</div>` : html
}
