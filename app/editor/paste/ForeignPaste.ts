import { Extension } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { insertBlocks } from '../embeds/insertBlocks'
import { languageOf } from '../embeds/code/languageOf'
import { copiedHere } from './pasting'
import { partLists } from './partLists'
import { readForeignCode } from './readForeignCode'
import { readForeignFormulas } from './readForeignFormulas'
import { readForeignLists } from './readForeignLists'

const emptyLine = /<div\b[^<>]*>\s*<br\b[^<>]*>\s*<\/div>/gi
const breakBetweenBlocks = /<br\b(?<=<\/(?:p|div|ul|ol|h\d)>\s*<br)[^<>]*>(?=\s*<(?:p|div|ul|ol|h\d)\b)/gi
const breakBeforeBreak = /<br\b[^<>]*>(?=\s*<br\b)/gi
/** Inside of these elements, an empty paragraph would end the element. */
const endsAtLine = /<(?:p|li|pre|t[dh])\b/i
/** Browsers write the blank beside a link or bold words like this. */
const drawnBlank = /<span\b[^<>]*>(?:&nbsp;|\u00a0)<\/span>/gi
/** Has blocks already, so no `<div>` is needed around the lines. */
const blocks = /\bdata-pm-slice\b|<t[dr]\b/i

/**
 * Repairs the HTML that other programs copy, before the engine reads it. Otherwise empty lines, lists and code would be
 * lost.
 */
export const ForeignPaste = Extension.create({
  name: 'foreignPaste',
  // Comes last: this handler ends the event, and others need to see it.
  priority: 1,

  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey('foreignPaste'),
      props: {
        transformPastedHTML: html => keepLineBreaks(keepEmptyLines(readForeignBlocks(html))),
        handleDOMEvents: {
          paste(view, event) {
            // Code editors copy HTML in which indents and empty lines are only drawn. Their plain text is used instead.
            const { clipboardData } = event
            if (!view.editable || !clipboardData?.types.includes('vscode-editor-data')) return false
            event.preventDefault()
            const text = clipboardData.getData('text/plain')
            return pasteCode(view, text, clipboardData.getData('vscode-editor-data')) || view.pasteText(text, event)
          },
        },
      },
    }),
  ],
})

/** Several lines of a program become a block of code. Lines of markdown or plain text are pasted as such. */
function pasteCode({ state, dispatch }: EditorView, text: string, description: string): boolean {
  const mode = /"mode":"([^"]+)"/.exec(description)?.[1]
  const { codeBlock } = state.schema.nodes
  const isCode = mode && !/^(?:markdown|plaintext)$/.test(mode) && text.trim().includes('\n')
  if (!isCode || !codeBlock || state.selection.$from.parent.type.spec.code) return false
  const code = codeBlock.create({ language: languageOf(mode) }, state.schema.text(text.replace(/\r\n?/g, '\n')))
  const { tr } = state
  insertBlocks(tr, [code])
  dispatch(tr.setMeta('paste', true).scrollIntoView())
  return true
}

/** What was copied in this editor needs no repair. */
function readForeignBlocks(html: string): string {
  if (copiedHere.test(html)) return html
  const given = html.replace(drawnBlank, ' ')
  if (!/<(?:li|pre|code)\b|\bmso-list:|<math\b/i.test(given)) return given
  const { body } = new DOMParser().parseFromString(given, 'text/html')
  readForeignFormulas(body)
  readForeignCode(body)
  readForeignLists(body)
  partLists(body)
  return body.innerHTML
}

/**
 * Turns the empty lines of mails and documents, such as `<div><br></div>`, into empty paragraphs. The engine would drop
 * them.
 */
function keepEmptyLines(html: string): string {
  const text = endsAtLine.test(html) ? html : html.replace(breakBeforeBreak, '<p></p>')
  return text.replace(emptyLine, '<p></p>').replace(breakBetweenBlocks, '<p></p>')
}

/** Puts a block around lines that are only separated by `<br>`. Otherwise "one<br>two" would become "onetwo". */
function keepLineBreaks(html: string): string {
  return /<br\b/i.test(html) && !blocks.test(html) ? `<div>${html}</div>` : html
}
