import { TableView } from '@tiptap/extension-table'

/**
 * A table in its frame, which scrolls. The browser puts the caret into the frame, beside the table. With nothing before
 * the table, the engine takes the place behind it for its start.
 */
export class TableFrame extends TableView {
  constructor(...options: ConstructorParameters<typeof TableView>) {
    super(...options)
    this.dom.prepend(document.createElement('template'))
  }
}
