import type { EditorState } from '@tiptap/pm/state'
import type { AppServices } from '@/services'
import { namesVideo } from '@/shared/pageHtml'
import { isSafeAddress } from '@/shared/pageHtml/patterns'
import { linkInWord } from './writtenAddresses'

/**
 * Checks whether a pasted address becomes more than a link, such as a video or an issue. Nodes for issues add their
 * check here; it only agrees while the account is connected.
 */
export const addressOwners: ((address: string, services: AppServices) => boolean)[] = [namesVideo]

export function isOwnedAddress(address: string, services: AppServices): boolean {
  return addressOwners.some(owns => owns(address, services))
}

/** Whether words are selected, to which a pasted address gives a link. It takes the place of another address. */
export function hasName({ doc, selection: { from, to } }: EditorState): boolean {
  const selected = doc.textBetween(from, to, '\n').trim()
  // "Booking.com" is a name.
  const isAddress = /[/@]|^www\./i.test(selected) && linkInWord(selected, isSafeAddress) !== null
  return selected !== '' && !isAddress
}
