import type { Editor, Range } from '@tiptap/core'
import { createTable } from '@tiptap/extension-table'
import { Selection } from '@tiptap/pm/state'
import { insertBlocks } from '../embeds/insertBlocks'

/** Inserts a table with two rows and two columns in place of the command, and puts the caret into its first heading. */
export function insertTable({ state: { tr, schema }, view }: Editor, { from, to }: Range): void {
  const position = insertBlocks(tr.delete(from, to), [createTable(schema, 2, 2, true)], { from, to: from })
  if (position !== null) tr.setSelection(Selection.near(tr.doc.resolve(position)))
  view.dispatch(tr.scrollIntoView())
}
