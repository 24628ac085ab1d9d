import { Extension } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { readForeignLists } from './readForeignLists'

const emptyLine = /<div\b[^>]*>\s*<br\b[^>]*>\s*<\/div>/gi
const breakBetweenBlocks = /(?<=<\/(?:p|div|ul|ol|h\d)>\s*)<br\b[^>]*>(?=\s*<(?:p|div|ul|ol|h\d)\b)/gi
const breakBeforeBreak = /<br\b[^>]*>(?=\s*<br\b)/gi
/** An empty line in one of these would end it. */
const endsAtLine = /<(?:p|li|pre|t[dh])\b/i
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
        transformPastedHTML: html => keepLineBreaks(keepEmptyLines(readForeignLists(html))),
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

/** Mails and documents write them in ways that the engine takes for nothing. */
function keepEmptyLines(html: string): string {
  const text = endsAtLine.test(html) ? html : html.replace(breakBeforeBreak, '<p></p>')
  return text.replace(emptyLine, '<p></p>').replace(breakBetweenBlocks, '<p></p>')
}

/** Without a block around them, the words on both sides of a line break would become one. */
function keepLineBreaks(html: string): string {
  return /<br\b/i.test(html) && !blocks.test(html) ? `<div>${html}</div>` : html
}
