import type { EditorState } from '@tiptap/pm/state'
import type { AppServices } from '@/services'
import { namesVideo } from '@/shared/pageHtml'
import { addressIn } from './addresses'
import { wordsIn } from './wordsIn'

/**
 * Checks whether a pasted address becomes more than a link, such as a video or an issue. Nodes for issues add their
 * check here; it only agrees while the account is connected.
 */
export const addressOwners: ((address: string, services: AppServices) => boolean)[] = [namesVideo]

export function isOwnedAddress(address: string, services: AppServices): boolean {
  return addressOwners.some(owns => owns(address, services))
}

/**
 * Whether words are selected, to which a pasted address gives a link. Where another address, or a part of one, is among
 * them, they make room for it: it would still be read there, and lead elsewhere.
 */
export function hasName({ doc, selection: { from, to } }: EditorState): boolean {
  // One that only stands beside them shares no letter with them.
  const words = wordsIn(doc, from + 1, to - 1)
  return /[\p{L}\p{N}]/u.test(doc.textBetween(from, to, '\n')) && !words.some(({ text }) => addressIn(text))
}
