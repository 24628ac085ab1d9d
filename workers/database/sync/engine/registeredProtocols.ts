import { SyncStatusCode } from '@/shared/constants'
import type { ISyncProtocol } from './ISyncProtocol'

export const Statuses = SyncStatusCode
export const StatusTexts = Object.fromEntries(Object.entries(Statuses).map(([text, code]) => [code, text]))

/** Of all databases of this thread, by name. */
export const registeredProtocols = new Map<string, ISyncProtocol>()

export function registerSyncProtocol(name: string, protocol: ISyncProtocol): void {
  protocol.partialsThreshold ??= Infinity
  if (!(protocol.partialsThreshold >= 0)) throw new Error('The given number for the threshold is not supported')
  registeredProtocols.set(name, protocol)
}

/** Connections that run keep their protocol. */
export function unregisterSyncProtocol(name: string): void {
  registeredProtocols.delete(name)
}
