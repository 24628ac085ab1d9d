import { computed, shallowRef } from 'vue'
import type { AppStorage } from '@/storage/AppStorage'
import { fromExportText, parseCustomKeybinds, toExportText, type CustomKeybinds } from './customKeybinds'
import { defaultKeybinds } from './defaultKeybinds'
import { asList, canClash } from './keybindClashes'
import type { CustomKeybind, Keybind } from './keybinds'
import { keyStringOf, splitKeybind } from './keyNames'

const STORAGE_KEY = 'customKeybinds'

/** Which keys an action has: the built-in ones, and over them what the user chose on this device. */
export class KeybindTable {
  private readonly chosen = shallowRef<CustomKeybinds>({})
  private readonly table = computed(() => this.overlaid())

  constructor(
    private readonly storage: AppStorage,
    private readonly isMac: boolean,
  ) {
    const stored = storage.get(STORAGE_KEY)
    this.chosen.value = (typeof stored === 'string' && parseCustomKeybinds(stored)) || {}
  }

  get keybinds(): Readonly<Record<string, Keybind>> {
    return this.table.value
  }

  get custom(): CustomKeybinds {
    return this.chosen.value
  }

  replaceCustom(next: CustomKeybinds): void {
    this.chosen.value = next
    this.storage.set(STORAGE_KEY, JSON.stringify(next))
  }

  /** All custom keybinds, with this one in them. Other actions lose the same keys, if one press could mean both. */
  customWith(alias: string, { keybind, keySet }: Pick<CustomKeybind, 'keybind' | 'keySet'>): CustomKeybinds {
    const keyString = keybind ? this.keyString(keybind) : ''
    const robbed = keyString ? this.holdersOf(keyString, alias) : []
    const unbound = robbed.map((other): [string, CustomKeybind] => [other, { keybind: '', keyString: '' }])
    const choice = keySet ? { keybind, keyString, keySet } : { keybind, keyString }
    return { ...this.custom, ...Object.fromEntries(unbound), [alias]: choice }
  }

  toExportText(): string {
    return toExportText(this.custom)
  }

  fromExportText(text: string): CustomKeybinds | null {
    return fromExportText(text)
  }

  /** The texts under which presses of these keys are looked up. */
  keyStringsOf(alias: string): string[] {
    return this.textsOf(alias).map(text => this.keyString(text))
  }

  firstKeybind(alias: string): string {
    return this.textsOf(alias)[0] ?? ''
  }

  private textsOf(alias: string): string[] {
    return asList(this.keybinds[alias]?.keybind ?? '').filter(Boolean)
  }

  private keyString(keybind: string): string {
    return keyStringOf(splitKeybind(keybind), this.isMac, true)
  }

  private holdersOf(keyString: string, alias: string): string[] {
    const changed = this.keybinds[alias]
    return Object.entries(this.keybinds)
      .filter(([other, entry]) => other !== alias && (!changed || canClash(entry, changed)))
      .filter(([other]) => this.keyStringsOf(other).includes(keyString))
      .map(([other]) => other)
  }

  private overlaid(): Record<string, Keybind> {
    const entries = Object.entries(defaultKeybinds).map(([alias, entry]): [string, Keybind] => {
      const choice = Object.hasOwn(this.custom, alias) ? this.custom[alias] : undefined
      return [alias, choice ? { ...entry, keybind: choice.keybind, keyString: choice.keyString } : entry]
    })
    return Object.fromEntries(entries)
  }
}
