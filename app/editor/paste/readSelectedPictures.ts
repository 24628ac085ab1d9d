import type { EditorView } from '@tiptap/pm/view'
import { bytesToBase64 } from '@/shared/bytes'
import { ImageComponent } from '@/shared/pageHtml'

/** In characters. More of them would hold up the window, and the programs that receive it. */
const MOST_TEXT = 40_000_000

/**
 * The pictures in the selection by their ids, as addresses that hold all of their bytes: those of their files mean
 * nothing to other programs, and some hold the login.
 */
export function readSelectedPictures(view: EditorView): Map<string, string> {
  const pictures = new Map<string, string>()
  // What is dragged within the page comes this way too, with every start.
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

/** At once, since the browser takes a copy only while it asks for it. */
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
  // Each character holds a byte.
  const bytes = Uint8Array.from(request.responseText, character => character.charCodeAt(0) & 0xff)
  return `data:${type};base64,${bytesToBase64(bytes)}`
}
