import type { XEvent } from 'x11'
import type { ShortcutResult } from '../../DesktopShell'
import { keysymOf } from '../keysyms'
import { ask, type XDisplay } from './XDisplay'

const modifierBits: Record<string, number> = { shift: 1, ctrl: 4, alt: 8, meta: 64 }
/** With Caps Lock or Num Lock on, the same keys are another combination for the server. */
const locks = [0, 2, 16, 2 | 16]

/** One combination of keys that is ours, whichever window has the focus. */
export class XShortcut {
  private bound: { keycode: number; modifiers: number; onPress: () => void } | null = null
  private releasedAt = -Infinity

  constructor(private readonly display: XDisplay) {
    display.client.on('event', event => this.hear(event))
  }

  async bind(keys: string[], onPress: () => void): Promise<ShortcutResult> {
    this.release()
    if (keys.length === 0) return 'bound'
    const keycode = await this.keycodeOf(keys.at(-1)!)
    if (keycode === null) return 'unavailable'

    const { client, root } = this.display
    const modifiers = keys.reduce((bits, key) => bits | (modifierBits[key] ?? 0), 0)
    this.bound = { keycode, modifiers, onPress }
    const grabs = locks.map(lock =>
      ask<void>(answer => client.GrabKey(root, 0, modifiers | lock, keycode, 1, 1, answer)),
    )
    if ((await Promise.allSettled(grabs)).every(({ status }) => status === 'fulfilled')) return 'bound'
    this.release()
    return 'taken'
  }

  private release(): void {
    const { client, root } = this.display
    if (this.bound) for (const lock of locks) client.UngrabKey(root, this.bound.keycode, this.bound.modifiers | lock)
    this.bound = null
  }

  private async keycodeOf(key: string): Promise<number | null> {
    const { min_keycode: first, max_keycode: last } = this.display.setup
    const keyboard = await ask<number[][]>(answer =>
      this.display.client.GetKeyboardMapping(first, last - first + 1, answer),
    )
    const index = keyboard.findIndex(keysyms => keysyms.includes(keysymOf(key)))
    return index === -1 ? null : first + index
  }

  /** A key that is held repeats as a release and a press of the same moment. */
  private hear({ name, keycode, time = 0 }: XEvent): void {
    if (!this.bound || keycode !== this.bound.keycode) return
    if (name === 'KeyRelease') this.releasedAt = time
    if (name === 'KeyPress' && Math.abs(time - this.releasedAt) > 1) this.bound.onPress()
  }
}
