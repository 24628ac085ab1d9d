import type { Editor } from '@tiptap/core'
import { UtilsOperation } from '@/shared/constants'
import { writePageHtml } from '@/shared/pageHtml'
import { useVaultStore } from '@/store'
import type { EditorContext } from '../EditorContext'
import { followChanges } from '../followChanges'
import { insertBlocks } from '../embeds/insertBlocks'

/** Replaces the selection by a block of code with its markdown. */
export async function convertToCodeBlock(editor: Editor, { services }: EditorContext): Promise<void> {
  const { doc, selection } = editor.state
  const conversion = services.serviceRegistry.invoke('utils', UtilsOperation.PARSE_HTML_TO_MD, {
    vaultId: useVaultStore().activeVaultId ?? '',
    entity: [{ content: writePageHtml(doc.cut(selection.from, selection.to)) }],
    callerContext: 'ConvertMenu convertToCodeBlock',
  })
  try {
    const [reply, mapping] = await followChanges(editor, conversion)
    const text = reply?.[0]?.trimEnd()
    if (!text || editor.isDestroyed) return

    const to = mapping.map(selection.to, -1)
    const from = Math.min(mapping.map(selection.from), to)
    // If the text was changed during the conversion, the new words are not in the code. Then the text stays, and the
    // code goes behind it.
    const isUnchanged = editor.state.doc.slice(from, to).content.eq(doc.slice(selection.from, selection.to).content)
    const block = editor.schema.nodes.codeBlock!.create(null, editor.schema.text(text))
    const { tr } = editor.state
    const caret = editor.state.selection
    insertBlocks(tr, [block], { from: isUnchanged ? from : to, to })
    // The caret only moves into the code if the person has not moved it meanwhile.
    if (caret.from !== from || caret.to !== to) tr.setSelection(caret.map(tr.doc, tr.mapping))
    editor.view.dispatch(tr)
  } catch (error) {
    console.error('The selection could not be turned into code', error)
  }
}
