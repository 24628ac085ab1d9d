import type { EditorView } from '@tiptap/pm/view'
import { ImageComponent } from '@/shared/pageHtml'
import { readPicture } from '../embeds/image/readPicture'

/** In characters. More would freeze the window and the program into which it is pasted. */
const MOST_TEXT = 40_000_000

/**
 * The selected images by their ids, as addresses that contain the whole image ("data:image/png;..."). Other programs
 * could not read their files, nor what only this person may have from the cloud.
 */
export function readSelectedPictures(view: EditorView): Map<string, string> {
  const pictures = new Map<string, string>()
  // Dragging within the page also comes through here, and needs no images.
  if (window.event?.type === 'dragstart') return pictures
  const { doc, selection } = view.state
  let size = 0
  doc.nodesBetween(selection.from, selection.to, ({ type, attrs, isTextblock }, position) => {
    if (type.name !== ImageComponent.name || !attrs.id) return !isTextblock
    const shown = view.nodeDOM(position)
    const address = shown instanceof HTMLElement ? shown.querySelector('img')?.src : undefined
    const picture = address && size < MOST_TEXT ? readPicture(address) : null
    if (picture) pictures.set(String(attrs.id), picture)
    size += picture?.length ?? 0
    return false
  })
  return pictures
}
