import { createKeyTooltip } from '@/ui/tooltip/tooltipMarkup'
import { phraseOf } from './defaultKeybinds'
import { splitKeybind } from './keyNames'

const arrows: Record<string, string> = { arrowup: '↑', arrowdown: '↓', arrowleft: '←', arrowright: '→' }
const macKeys: Record<string, string> = { ...arrows, meta: '⌘', ctrl: '⌃', alt: '⌥', shift: '⇧', backspace: '⌫' }

/** The keys as the system names them, for `TooltipKeys`. */
export function tooltipKeys(keybind: string, isMac: boolean): string[] {
  return splitKeybind(keybind).map(name => (name === 'meta' ? (isMac ? 'cmd' : 'ctrl') : name))
}

export function tooltipName(alias: string): string {
  return phraseOf(alias).split(' ').map(capitalized).join(' ')
}

/** HTML with the action's name and its keys. Keybinds can come from pasted text, so every piece is escaped. */
export function tooltipMarkup(name: string, keybind: string, isMac: boolean): string {
  const keys = splitKeybind(keybind).map(name => {
    const shown = isMac ? macKeys[name] : name === 'meta' ? 'ctrl' : arrows[name]
    return capitalized(shown ?? name)
  })
  return createKeyTooltip(name, keys)
}

function capitalized(word: string): string {
  return word.charAt(0).toUpperCase() + word.slice(1)
}
