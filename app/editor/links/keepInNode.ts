import type { Attrs } from '@tiptap/pm/model'
import type { InlineViewProps } from '../createInlineView'

/**
 * Notes in a link what it knows of its record, which is not undone by Ctrl+Z. What `isSaved` leaves out is saved with
 * the next change of the page, so that opening a page never changes its file.
 */
export function keepInNode({ editor, getPos }: InlineViewProps, attributes: Attrs, isSaved: boolean): void {
  const position = getPos()
  if (position === undefined || editor.isDestroyed) return
  const transaction = editor.state.tr.setMeta('addToHistory', false).setMeta('preventUpdate', !isSaved)
  for (const name of Object.keys(attributes)) transaction.setNodeAttribute(position, name, attributes[name])
  editor.view.dispatch(transaction)
}
