import type { Editor, EditorEvents } from '@tiptap/core'
import { Mapping } from '@tiptap/pm/transform'

/** For work during which a person may write on: answers its result, and where the former places are now. */
export async function followChanges<Result>(editor: Editor, work: Promise<Result>): Promise<[Result, Mapping]> {
  const mapping = new Mapping()
  const follow = ({ transaction, appendedTransactions }: EditorEvents['transaction']) => {
    for (const change of [transaction, ...appendedTransactions]) mapping.appendMapping(change.mapping)
  }
  editor.on('transaction', follow)
  try {
    return [await work, mapping]
  } finally {
    editor.off('transaction', follow)
  }
}
