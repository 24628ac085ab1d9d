import type { Editor, EditorEvents } from '@tiptap/core'
import { Mapping } from '@tiptap/pm/transform'

/**
 * Waits for work that takes a while, such as an upload, while the person can go on writing. Answers its result and a
 * mapping that turns positions from before the work into present ones.
 */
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
