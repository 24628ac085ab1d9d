import { Extension } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { decodePath } from '@/shared/pageHtml/patterns'
import { insertBlocks } from '../embeds/insertBlocks'
import { languageOf } from '../embeds/code/languageOf'
import { localFileAddress } from '../embeds/image/imageAddresses'
import { readPicture } from '../embeds/image/readPicture'
import { asPasted, ownCopy } from './pasting'
import { readForeignFormulas } from './readForeignFormulas'
import { joinDrawnCode } from './shown/joinDrawnCode'
import { joinDrawnLists } from './shown/joinDrawnLists'
import { readShownBlocks } from './shown/readShownBlocks'
import { tidyStyles, writeStylesOut } from './shown/writeStylesOut'

/** Cells that were copied without their table are lost when they are parsed alone. */
const looseCells = /^(?:<[!m][^<>]*>|\s)*<t[dr]\b/i

/**
 * Reads the HTML that other programs copy as the blocks that its reader saw. The engine would leave out what has no place
 * in a page.
 */
export const ForeignPaste = Extension.create({
  name: 'foreignPaste',
  // Comes last: this handler ends the event, and others need to see it.
  priority: 1,

  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey('foreignPaste'),
      props: {
        transformPastedHTML: (html, { state }) => readForeignHtml(html, 'image' in state.schema.nodes),
        handleDOMEvents: {
          paste(view, event) {
            // Code editors copy HTML in which indents and empty lines are only drawn. Their text is pasted as if it were alone.
            const { clipboardData } = event
            if (!view.editable || !clipboardData?.types.includes('vscode-editor-data')) return false
            event.preventDefault()
            const text = clipboardData.getData('text/plain')
            if (!pasteCode(view, text, clipboardData.getData('vscode-editor-data'))) pasteAlone(view, text)
            return true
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
  // Whole lines are copied with their last line end, which begins no other line.
  const lines = text.replace(/\r\n?/g, '\n').replace(/\n$/, '')
  const code = codeBlock.create({ language: languageOf(mode) }, state.schema.text(lines))
  const { tr } = state
  insertBlocks(tr, [code])
  dispatch(asPasted(tr, { isFinished: true }))
  return true
}

function pasteAlone({ dom }: EditorView, text: string): void {
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', text)
  dom.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
}

/** What was copied in velnor needs no reading. */
export function readForeignHtml(html: string, hasPictures = true): string {
  if (html.includes(ownCopy)) return html
  const whole = looseCells.test(html) ? `<table>${html}</table>` : html
  const page = new DOMParser().parseFromString(restoreBoxes(whole), 'text/html')
  // Emojis are read by their descriptions, and stay.
  if (!hasPictures) for (const picture of page.images) picture.removeAttribute('src')
  // WebKit gives pictures of the clipboard as addresses that end with the window.
  for (const picture of page.querySelectorAll<HTMLImageElement>('img[src^="blob:"]')) {
    picture.src = readPicture(picture.src) ?? ''
  }
  readTemporaryPictures(page)
  writeStylesOut(page)
  tidyStyles(page.body)
  for (const mark of page.querySelectorAll('br.Apple-interchange-newline')) mark.remove()
  readForeignFormulas(page.body)
  joinDrawnCode(page.body)
  joinDrawnLists(page.body)

  const blocks = readShownBlocks(page.body)
  // The end of the last line begins no other.
  if (blocks.length > 1 && blocks.at(-1)!.matches('p:empty')) blocks.pop()
  const shown = page.createElement('div')
  // The blanks that are left are meant.
  shown.style.whiteSpace = 'pre-wrap'
  shown.append(...blocks)
  return shown.outerHTML
}

/** Programs that know no tasks keep the letter that was copied as the box. */
function restoreBoxes(html: string): string {
  return html.replace(/(<li\b[^<>]*>(?:\s|<(?!li\b)[^<>]*>)*)([☐☑])\s/gi, (_, before: string, box: string) => {
    return `${before}<input type="checkbox"${box === '☑' ? ' checked' : ''}>`
  })
}

/** Word processors copy pictures as temporary files, which are gone when they close. The host reads no others for this. */
function readTemporaryPictures(page: Document): void {
  const { config } = window.hostBridge ?? {}
  if (!config) return
  for (const picture of page.querySelectorAll<HTMLImageElement>('img[src^="file:"]')) {
    const address = localFileAddress(decodePath(picture.src), config)
    picture.src = readPicture(`${address}?pasted`) ?? picture.src
  }
}
