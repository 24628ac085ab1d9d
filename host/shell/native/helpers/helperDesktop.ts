import type { NativeDesktop } from '../NativeDesktop'
import { Helper, type HelperCommand } from './Helper'

export interface HelperScripts {
  /** Gets `icon`, `tooltip` and `labels`, empty for a separator; prints "click" or the position of the chosen entry. */
  tray: HelperCommand
  /** Prints "bound" or "taken", and then "pressed". */
  shortcut: HelperCommand
  /** The input of that script; null for a key that the system has no number for. */
  describeKeys(keys: string[]): object | null
}

/** The tray and the global shortcut, each kept by a helper of its own: an open menu holds its process up. */
export function helperDesktop(scripts: HelperScripts, icon: string): NativeDesktop {
  let tray: Helper | null = null
  let shortcut: Helper | null = null

  return {
    setTray(wanted) {
      tray?.end()
      if (!wanted) return
      const labels = wanted.menu.map(entry => entry?.label ?? '')
      tray = new Helper(scripts.tray, { icon, tooltip: wanted.tooltip, labels }, line => {
        if (line === 'click') wanted.onClick()
        else wanted.menu[Number.parseInt(line)]?.click?.()
      })
    },

    async bindShortcut(keys, onPress) {
      shortcut?.end()
      if (keys.length === 0) return 'bound'
      const input = scripts.describeKeys(keys)
      if (!input) return 'unavailable'
      shortcut = new Helper(scripts.shortcut, input, line => line === 'pressed' && onPress())
      const answer = await shortcut.ready
      return answer === 'bound' || answer === 'taken' ? answer : 'unavailable'
    },

    close() {
      tray?.end()
      shortcut?.end()
    },
  }
}
