import type { EditorView } from '@tiptap/pm/view'
import { bytesToBase64 } from '@/shared/bytes'
import { ImageComponent } from '@/shared/pageHtml'

/** In characters. More would freeze the window and the program into which it is pasted. */
const MOST_TEXT = 40_000_000

/**
 * The selected images by their ids, as addresses that contain the whole image ("data:image/png;..."). Other programs
 * could not read their files, and addresses in the cloud may contain the access token.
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

/** Reads the image while everything waits: the browser only accepts data during the copy event. */
function readPicture(address: string): string | null {
  if (address.startsWith('data:')) return address
  const request = new XMLHttpRequest()
  try {
    request.open('GET', address, false)
    request.overrideMimeType('text/plain; charset=x-user-defined')
    request.send()
  } catch (error) {
    console.error('A picture could not be read for copying', error)
    return null
  }
  const type = request.getResponseHeader('Content-Type') ?? ''
  if (request.status >= 300 || !type.startsWith('image/')) return null
  // With this character set, each character stands for one byte.
  const bytes = Uint8Array.from(request.responseText, character => character.charCodeAt(0) & 0xff)
  return `data:${type};base64,${bytesToBase64(bytes)}`
}
