import type { AppServices } from '@/services'
import { namesVideo } from '@/shared/pageHtml'

/**
 * Checks whether a pasted address becomes more than a link, such as a video or an issue. Nodes for issues add their
 * check here; it only agrees while the account is connected.
 */
export const addressOwners: ((address: string, services: AppServices) => boolean)[] = [namesVideo]

export function isOwnedAddress(address: string, services: AppServices): boolean {
  return addressOwners.some(owns => owns(address, services))
}
