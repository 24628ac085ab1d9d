import { Plugin, PluginKey, type EditorState, type Transaction } from '@tiptap/pm/state'

/**
 * When a selection from a text into code is replaced or deleted, only the rest of the selected line of code joins the
 * text. The lines below it stay code. The engine would put them all into the text, where the next letter would make
 * blanks of their line breaks.
 */
export function keepCodeLines(): Plugin {
  return new Plugin({ key: new PluginKey('keepCodeLines'), appendTransaction })
}

function appendTransaction(
  transactions: readonly Transaction[],
  { selection: { $from, $to } }: EditorState,
  { selection: { $head }, tr }: EditorState,
): Transaction | null {
  const code = $to.parent
  const isJoined = code.type.spec.code && !$from.parent.type.spec.code && $head.parent.inlineContent
  if (!isJoined || $head.parent.type.spec.code || !transactions.some(({ docChanged }) => docChanged)) return null

  const text = $head.parent.textBetween(0, $head.parent.content.size, '', ' ')
  const lineEnd = text.indexOf('\n')
  if (lineEnd < 0) return null
  tr.delete($head.start() + lineEnd, $head.end())
  const below = tr.doc.resolve($head.start()).after($from.sharedDepth($to.pos) + 1)
  return tr.insert(below, code.copy(code.content.cut(code.content.size - (text.length - lineEnd - 1))))
}
