import { Extension } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { insertBlocks } from '../embeds/insertBlocks'
import { languageOf } from '../embeds/code/languageOf'
import { partLists } from './partLists'
import { readForeignCode } from './readForeignCode'
import { readForeignLists } from './readForeignLists'

const copiedHere = /\bdata-pm-slice\b/
const emptyLine = /<div\b[^>]*>\s*<br\b[^>]*>\s*<\/div>/gi
const breakBetweenBlocks = /(?<=<\/(?:p|div|ul|ol|h\d)>\s*)<br\b[^>]*>(?=\s*<(?:p|div|ul|ol|h\d)\b)/gi
const breakBeforeBreak = /<br\b[^>]*>(?=\s*<br\b)/gi
/** An empty line in one of these would end it. */
const endsAtLine = /<(?:p|li|pre|t[dh])\b/i
/** Browsers copy the blank beside a link or bold words as this. */
const drawnBlank = /<span\b[^>]*>(?:&nbsp;|\u00a0)<\/span>/gi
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
        transformPastedHTML: html => keepLineBreaks(keepEmptyLines(readForeignBlocks(html))),
        handleDOMEvents: {
          paste(view, event) {
            // The HTML of code editors is for show: its indents and empty lines are no text.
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

/** Lines of a program stay together. Those of a text are what they describe. */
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

/** What was copied here is what it is. */
function readForeignBlocks(html: string): string {
  if (copiedHere.test(html)) return html
  const given = html.replace(drawnBlank, ' ')
  if (!/<(?:li|pre|code)\b|\bmso-list:|\bkatex-html\b/i.test(given)) return given
  const { body } = new DOMParser().parseFromString(given, 'text/html')
  // A formula is there twice, once for the eyes only.
  for (const drawn of body.querySelectorAll('.katex-mathml + .katex-html')) drawn.remove()
  readForeignCode(body)
  readForeignLists(body)
  partLists(body)
  return body.innerHTML
}

/** Mails and documents write them in ways that the engine takes for nothing. */
function keepEmptyLines(html: string): string {
  const text = endsAtLine.test(html) ? html : html.replace(breakBeforeBreak, '<p></p>')
  return text.replace(emptyLine, '<p></p>').replace(breakBetweenBlocks, '<p></p>')
}

/** Without a block around them, the words on both sides of a line break would become one. */
function keepLineBreaks(html: string): string {
  return /<br\b/i.test(html) && !blocks.test(html) ? `<div>${html}</div>` : html
}
