import { networkInterfaces } from 'node:os'

/** Whether the machine has an address in some network; that a certain server answers is for its callers to find out. */
export function isOnline(): boolean {
  return Object.values(networkInterfaces()).some(addresses => addresses?.some(({ internal }) => !internal))
}
