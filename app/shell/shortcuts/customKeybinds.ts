import { base64ToBytes, bytesToBase64, toBytes } from '@/shared/bytes'
import { isRecord } from '@/shared/isRecord'
import { isKeyName, splitKeybind } from './keyNames'
import type { CustomKeybind } from './keybinds'

export type CustomKeybinds = Readonly<Record<string, CustomKeybind>>

const EXPORT_PREFIX = '[vln-shortcuts]:'

/** What was stored or pasted; anything but named keys makes the whole text unreadable. */
export function parseCustomKeybinds(json: string): CustomKeybinds | null {
  try {
    const parsed: unknown = JSON.parse(json)
    return isCustomKeybinds(parsed) ? parsed : null
  } catch {
    return null
  }
}

export function toExportText(custom: CustomKeybinds): string {
  return bytesToBase64(toBytes(EXPORT_PREFIX + JSON.stringify(custom)))
}

export function fromExportText(text: string): CustomKeybinds | null {
  const exported = decode(text.trim())
  return exported?.startsWith(EXPORT_PREFIX) ? parseCustomKeybinds(exported.slice(EXPORT_PREFIX.length)) : null
}

function isCustomKeybinds(value: unknown): value is CustomKeybinds {
  return isRecord(value) && Object.values(value).every(isCustom)
}

function isCustom(value: unknown): value is CustomKeybind {
  const { keybind, keyString, keySet } = (value ?? {}) as Record<string, unknown>
  const isKeySet = keySet === undefined || (Array.isArray(keySet) && keySet.every(name => typeof name === 'string'))
  const hasOnlyKeys = typeof keybind === 'string' && splitKeybind(keybind).every(isKeyName)
  return hasOnlyKeys && typeof keyString === 'string' && isKeySet
}

function decode(base64: string): string | null {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(base64ToBytes(base64))
  } catch {
    return null
  }
}
