import { bytesOfCharacters, bytesToBase64 } from '@/shared/bytes'

/**
 * An address that contains the whole image ("data:image/png;..."). The paste waits for it, since no page may be stored
 * with an address that ends with the window.
 */
export function readPicture(address: string): string | null {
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
  return `data:${type};base64,${bytesToBase64(bytesOfCharacters(request.responseText))}`
}
