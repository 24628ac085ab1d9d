import type { AppServices } from '@/services'
import { availableShortcuts, type ShortcutAlias } from './availableShortcuts'

/** What needs something that the open vault does not have. Its keys are offered nowhere. */
export function unavailableShortcuts({ entities, utils }: Pick<AppServices, 'entities' | 'utils'>): ShortcutAlias[] {
  const unavailable: ShortcutAlias[] = []
  if (!utils.assistant.assistantEnabled) unavailable.push(availableShortcuts.OPEN_XRAY)
  if (!entities.vault.isRemote) unavailable.push(availableShortcuts.SHARE)
  return unavailable
}
