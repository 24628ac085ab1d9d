import type { AppServices } from '@/services'
import type { availableShortcuts } from './availableShortcuts'
import type { CustomKeybind, Keybind, KeybindRecording, ShortcutHandler, ShortcutNamespace } from './keybinds'

declare module '@/services' {
  interface AppServices {
    shortcutsManager: ShortcutsManager
  }
}

export declare class ShortcutsManager {
  constructor(services: AppServices)

  readonly availableShortcuts: typeof availableShortcuts
  /** Alias text to the keybind in force. */
  readonly keybinds: Readonly<Record<string, Keybind>>
  readonly currentNamespaces: Readonly<Partial<Record<ShortcutNamespace, boolean>>>
  readonly isRecording: boolean
  readonly recording: KeybindRecording | null

  registerShortcut(aliases: string | string[], handler: ShortcutHandler): void
  registerAlias(alias: string, handler: ShortcutHandler): void
  removeShortcut(...aliases: string[]): void
  isShortcutRegistered(alias: string): boolean
  clear(): void

  /** With `exclusive`, what was on before rests until the namespace is switched off again. */
  enableNamespace(name: ShortcutNamespace, exclusive?: boolean): void
  disableNamespace(name: ShortcutNamespace): void

  parseKeySet(event: KeyboardEvent, normalize?: boolean): string[]
  createKeyString(names: string[], normalize?: boolean): string

  /** HTML for tooltips. */
  getShortcutTooltipString(alias: string, title?: string): string
  getTooltipKeys(keybind: string | string[]): string[]

  setRecording(isRecording: boolean): void
  setCustomKeybinds(alias: string, custom: CustomKeybind): void
  clearCustomShortcuts(): void
  exportCustomShortcuts(): string
  validateCustomShortcutsString(text: string): boolean
  importCustomShortcuts(text: string): void
}
