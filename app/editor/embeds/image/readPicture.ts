import { bytesToBase64 } from '@/shared/bytes'

/**
 * An address that contains the whole image ("data:image/png;..."). Everything waits for it: the browser only accepts data
 * during the copy event, and what is pasted must not be stored by an address that ends with the window.
 */
export function readPicture(address: string): string | null {
  if (address.startsWith('data:')) return address
  const request = new XMLHttpRequest()
  try {
    request.open('GET', address, false)
    request.overrideMimeType('text/plain; charset=x-user-defined')
    request.send()
  } catch (error) {
    console.error('A picture could not be read', error)
    return null
  }
  const type = request.getResponseHeader('Content-Type') ?? ''
  if (request.status >= 300 || !type.startsWith('image/')) return null
  // With this character set, each character stands for one byte.
  const bytes = Uint8Array.from(request.responseText, character => character.charCodeAt(0) & 0xff)
  return `data:${type};base64,${bytesToBase64(bytes)}`
}
