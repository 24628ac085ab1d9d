import { Extension } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { insertBlocks } from '../embeds/insertBlocks'
import { languageOf } from '../embeds/code/languageOf'
import { copiedHere } from './pasting'
import { partLists } from './partLists'
import { readForeignCode } from './readForeignCode'
import { readForeignFormulas } from './readForeignFormulas'
import { readForeignLines } from './readForeignLines'
import { readForeignLists } from './readForeignLists'

/** Browsers write the blank beside a link or bold words like this. */
const drawnBlank = /<span\b[^<>]*>(?:&nbsp;|\u00a0)<\/span>/gi
/** Cells that were copied without their table are lost when they are parsed alone. */
const looseCells = /^(?:<[!m][^<>]*>|\s)*<t[dr]\b/i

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
        transformPastedHTML: readForeignBlocks,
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
export function readForeignBlocks(html: string): string {
  if (copiedHere.test(html)) return html
  const given = html.replace(drawnBlank, ' ')
  if (looseCells.test(given) || !/<(?:li|pre|code|br)\b|\bmso-list:|<math\b|white-space:\s*pre/i.test(given))
    return given
  const { body } = new DOMParser().parseFromString(given, 'text/html')
  readForeignFormulas(body)
  readForeignCode(body)
  readForeignLists(body)
  partLists(body)
  readForeignLines(body)
  return body.innerHTML
}
