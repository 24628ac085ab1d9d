import { Table as EngineTable } from '@tiptap/extension-table'

/** The cells carry the widths of resized columns; the editor's view makes its column styles from them. */
export const Table = EngineTable.extend({
  renderHTML: () => ['table', ['tbody', 0]],
})
