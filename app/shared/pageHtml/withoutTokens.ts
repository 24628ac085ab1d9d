import { isHttpAddress } from '../addresses'
import { apiRoot } from '../cloud/contract'
import { decodePath } from './patterns'

const anyAddress = /https?:\/\/[^\s"'<>()[\]\\]+/gi
const id = '[\\da-f]{8}(?:-[\\da-f]{4}){3}-[\\da-f]{12}'
/** Here the backend of earlier versions loaded pictures of other web sites. */
const picturesPath = `${apiRoot}/pictures`
/** Where images of our backend are, and attachments and icons of Jira. Its own tokens are no concern of ours elsewhere. */
const privatePlaces = [
  new RegExp(`/api/v1/${id}/images/[^/]+$`, 'i'),
  new RegExp(`${picturesPath}$`),
  /\/ex\/jira\/[^/]+\/rest\/api\/\d\/(?:attachment|universal_avatar)\//,
  /^https:\/\/[\w.-]+\.atlassian\.(?:net|com)\/\S*\/(?:attachment|universal_avatar)\//,
]
const loadedByBackend = new RegExp(`^[^?]*${picturesPath}\\?url=([^&]*)`)

/**
 * Takes access tokens out of the addresses in stored HTML or markdown. Earlier versions had them in the addresses of
 * images, from where they came into pages by copying. `onToken` hears of those of our backend.
 */
export function withoutTokens(text: string, onToken?: (token: string) => void): string {
  return text.includes('oken=') ? text.replace(anyAddress, address => cleanAddress(address, onToken)) : text
}

function cleanAddress(address: string, onToken?: (token: string) => void): string {
  const separator = address.includes('&amp;') ? '&amp;' : '&'
  const cleaned = dropTokens(address, separator, onToken)
  const [, outside] = loadedByBackend.exec(cleaned) ?? []
  const original = outside && readOutside(outside)
  return original ? dropTokens(original, '&').replaceAll('&', separator) : cleaned
}

function dropTokens(address: string, separator: string, onToken?: (token: string) => void): string {
  const [place, ...rest] = address.split('?')
  const query = rest.join('?')
  if (!query || !privatePlaces.some(pattern => pattern.test(place!))) return address

  const kept = query.split(separator).filter(part => {
    const [, name, value] = /^(token|accessToken)=(.*)/.exec(part) ?? []
    if (name === 'token') onToken?.(decodePath(value!))
    return !name
  })
  return kept.length ? `${place}?${kept.join(separator)}` : place!
}

/**
 * The address of an image that the backend has loaded in place of the window. Anybody may have written it, and it goes
 * into text that has already been cleaned: so it must be one of the web, and hold no sign that ends an attribute.
 */
function readOutside(text: string): string | null {
  const address = decodePath(text.replaceAll('+', ' '))
  if (!isHttpAddress(address)) return null
  return new URL(address).href.replace(/["'<>()]/g, sign => `%${sign.charCodeAt(0).toString(16)}`)
}
