import { TableView } from '@tiptap/extension-table'

/**
 * A table in its frame, which scrolls. The browser puts the caret into the frame, beside the table. With nothing before
 * the table, the engine takes the place behind it for its start.
 *
 * In a table that is wider than the page the browser makes each column as narrow as its words allow. One whose width was
 * chosen has that width there too, already while its border is dragged.
 */
export class TableFrame extends TableView {
  // The engine changes the columns by itself, and tells nobody.
  private readonly observer = new MutationObserver(() => this.keepWidths())

  constructor(...options: ConstructorParameters<typeof TableView>) {
    super(...options)
    this.dom.prepend(document.createElement('template'))
    this.keepWidths()
    this.observer.observe(this.colgroup, { subtree: true, childList: true, attributeFilter: ['style'] })
  }

  destroy(): void {
    this.observer.disconnect()
  }

  private keepWidths(): void {
    for (const { dataset, style } of this.colgroup.children as HTMLCollectionOf<HTMLElement>) {
      // Those that `SteadyColumns` holds were not chosen.
      const least = (dataset.held !== style.width && style.width) || `${this.cellMinWidth}px`
      if (style.minWidth !== least) style.minWidth = least
    }
  }
}
