import type { NativeDesktop } from '../NativeDesktop'
import { Helper, type HelperCommand } from './Helper'

export interface HelperScripts {
  /**
   * Shows the icon. The input has `icon`, `tooltip` and `labels`, where an empty label is a separator. The script
   * prints "click", or the position of the chosen entry.
   */
  tray: HelperCommand
  /** Listens for the keys. The script first prints "bound" or "taken", and then "pressed" each time. */
  shortcut: HelperCommand
  /** Turns keys into the input of the script `shortcut`. Null for a key that the system has no number for. */
  describeKeys(keys: string[]): object | null
}

/** The tray and the global shortcut have a helper each, since an open menu holds up its whole process. */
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
