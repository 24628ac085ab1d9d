import type { EditorView } from '@tiptap/pm/view'
import { ImageComponent } from '@/shared/pageHtml'
import { copyForOthers } from '../embeds/image/copyForOthers'

/**
 * The selected images by their ids, as addresses that contain the image ("data:image/png;..."). Other programs could not
 * read their files, nor what only this person may have from the cloud.
 */
export function readSelectedPictures(view: EditorView): Map<string, string> {
  // Dragging within the page also comes through here, and needs no images.
  if (window.event?.type === 'dragstart') return new Map()
  const shown = findSelectedPictures(view)
  const copies = copyForOthers([...shown.values()])
  return new Map([...shown.keys()].flatMap((id, index) => (copies[index] ? [[id, copies[index]]] : [])))
}

export function findSelectedPictures(view: EditorView): Map<string, HTMLImageElement> {
  const shown = new Map<string, HTMLImageElement>()
  const { doc, selection } = view.state
  doc.nodesBetween(selection.from, selection.to, ({ type, attrs, isTextblock }, position) => {
    if (type.name !== ImageComponent.name || !attrs.id) return !isTextblock
    const element = view.nodeDOM(position)
    const picture = element instanceof HTMLElement ? element.querySelector('img') : null
    if (picture) shown.set(String(attrs.id), picture)
    return false
  })
  return shown
}
