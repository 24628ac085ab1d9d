import { shallowReactive } from 'vue'
import type { ShortcutNamespace } from './keybinds'

/** The parts of the window whose keys are switched on. */
export class Namespaces {
  readonly current = shallowReactive<Partial<Record<ShortcutNamespace, boolean>>>({ 'editor-inactive': true })
  private frozen: { by: string; names: ShortcutNamespace[] } | null = null

  /** With `isExclusive`, the others that are on rest until this one is switched off. */
  enable(name: ShortcutNamespace, isExclusive: boolean): void {
    if (isExclusive && this.frozen?.by !== name) {
      const names = this.names().filter(known => known !== name && this.current[known])
      this.frozen = { by: name, names }
    }
    this.current[name] = true
  }

  disable(name: ShortcutNamespace): void {
    this.current[name] = false
    if (this.frozen?.by === name) this.frozen = null
  }

  isOn(word: string): boolean {
    const name = this.names().find(known => known === word)
    return name !== undefined && this.current[name] === true && !this.frozen?.names.includes(name)
  }

  private names(): ShortcutNamespace[] {
    return Object.keys(this.current) as ShortcutNamespace[]
  }
}
