import { picturesPath } from '../cloud/contract'

const anyAddress = /https?:\/\/[^\s"'<>()[\]\\]+/gi
const id = '[\\da-f]{8}(?:-[\\da-f]{4}){3}-[\\da-f]{12}'
/** Where images of our backend are, and attachments and icons of Jira. Its own tokens are no concern of ours elsewhere. */
const privatePlaces = [
  new RegExp(`/api/v1/${id}/images/[^/]+$`, 'i'),
  new RegExp(`${picturesPath}$`),
  /\/ex\/jira\/[^/]+\/rest\/api\/\d\/(?:attachment|universal_avatar)\//,
  /^https:\/\/[\w.-]+\.atlassian\.(?:net|com)\/\S*\/(?:attachment|universal_avatar)\//,
]

/**
 * Takes access tokens out of the addresses in stored HTML or markdown. Earlier versions had them in the addresses of
 * images, from where they came into pages by copying. `onToken` hears of those of our backend.
 */
export function withoutTokens(text: string, onToken?: (token: string) => void): string {
  return text.includes('oken=') ? text.replace(anyAddress, address => cleanAddress(address, onToken)) : text
}

function cleanAddress(address: string, onToken?: (token: string) => void): string {
  const [place, ...rest] = address.split('?')
  const query = rest.join('?')
  if (!query || !privatePlaces.some(pattern => pattern.test(place!))) return address

  const separator = query.includes('&amp;') ? '&amp;' : '&'
  const kept = query.split(separator).filter(part => {
    const [, name, value] = /^(token|accessToken)=(.*)/.exec(part) ?? []
    if (name === 'token') onToken?.(decodeURIComponent(value!))
    return !name
  })
  const [, outside] = place!.endsWith(picturesPath) ? (/^url=(.*)/.exec(kept[0] ?? '') ?? []) : []
  // The backend has loaded it in place of the window. It belongs to another site.
  if (outside) return new URL(decodeURIComponent(outside.replaceAll('+', ' '))).href.replaceAll('&', separator)
  return kept.length ? `${place}?${kept.join(separator)}` : place!
}
