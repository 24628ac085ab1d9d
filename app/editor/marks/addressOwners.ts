import type { AppServices } from '@/services'
import { namesVideo } from '@/shared/pageHtml'

/**
 * Who makes more of a pasted address than a link. The node of an issue adds itself here, for as long as its account
 * is connected.
 */
export const addressOwners: ((address: string, services: AppServices) => boolean)[] = [namesVideo]

export function isOwnedAddress(address: string, services: AppServices): boolean {
  return addressOwners.some(owns => owns(address, services))
}
