import type { Editor, EditorEvents } from '@tiptap/core'
import { Mapping } from '@tiptap/pm/transform'

/** For work that takes a while during which a person writes on: answers its result, and where the places of before are now. */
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
