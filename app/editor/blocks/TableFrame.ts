import { TableView } from '@tiptap/extension-table'
import type { Node } from '@tiptap/pm/model'
import { releaseColumns } from './SteadyColumns'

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
  /** The width of the page for which the columns were fitted. */
  private room = 0
  /**
   * At each letter the browser paints all rows of a frame that may scroll, also those far below. So it only may where the
   * table is too wide.
   */
  private readonly sizes = new ResizeObserver(() => {
    const { clientWidth } = this.dom
    // In a page that is hidden it has none, and comes back as it was scrolled.
    if (!clientWidth) return
    if (clientWidth !== this.room) releaseColumns(this.table)
    this.room = clientWidth
    this.dom.classList.toggle('fits', this.table.offsetWidth <= clientWidth)
  })

  constructor(...options: ConstructorParameters<typeof TableView>) {
    super(...options)
    this.dom.prepend(document.createElement('template'))
    // Columns in Arabic or Hebrew are read from the right. The frame has to know, or it would begin at the last one.
    this.dom.dir = 'auto'
    this.keepWidths()
    this.observer.observe(this.colgroup, { subtree: true, childList: true, attributeFilter: ['style'] })
    this.sizes.observe(this.dom)
    this.sizes.observe(this.table)
  }

  /** The engine leaves a column the width that was taken back, or that its neighbour had. */
  override update(node: Node): boolean {
    // Columns fit what others write.
    const isElsewhere = !this.table.contains(getSelection()?.anchorNode ?? null)
    if (isElsewhere && node.textContent !== this.node.textContent) releaseColumns(this.table)
    for (const { style } of this.colgroup.children as HTMLCollectionOf<HTMLElement>) style.width = ''
    const isShown = super.update(node)
    this.keepWidths()
    return isShown
  }

  destroy(): void {
    this.observer.disconnect()
    this.sizes.disconnect()
  }

  private keepWidths(): void {
    for (const { style } of this.colgroup.children as HTMLCollectionOf<HTMLElement>) {
      const least = style.width || `${this.cellMinWidth}px`
      if (style.minWidth !== least) style.minWidth = least
    }
  }
}
