import { bytesOfCharacters, bytesToBase64 } from '@/shared/bytes'

/**
 * An address that contains the whole image ("data:image/png;..."). Everything waits for it: the browser only accepts data
 * during the copy event, and what is pasted must not be stored by an address that ends with the window.
 */
export function readPicture(address: string): string | null {
  if (address.startsWith('data:')) return address
  try {
    const picture = request(address, 'text/plain; charset=x-user-defined')
    // What lies in memory has for Firefox the type as which it is read.
    const typed = address.startsWith('blob:') ? request(address) : picture
    const type = typed.getResponseHeader('Content-Type') ?? ''
    if (picture.status >= 300 || !type.startsWith('image/')) return null
    // With this character set, each character stands for one byte.
    return `data:${type};base64,${bytesToBase64(bytesOfCharacters(picture.responseText))}`
  } catch (error) {
    console.error('A picture could not be read', error)
    return null
  }
}

function request(address: string, readAs?: string): XMLHttpRequest {
  const answer = new XMLHttpRequest()
  answer.open('GET', address, false)
  if (readAs) answer.overrideMimeType(readAs)
  answer.send()
  return answer
}
