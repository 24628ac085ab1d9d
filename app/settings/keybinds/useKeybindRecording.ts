import { onBeforeUnmount, shallowRef } from 'vue'
import { useServices } from '@/services'
import { QUICK_CAPTURE_ALIAS } from '@/shell/shortcuts/defaultKeybinds'
import { isOfList } from '@/shell/shortcuts/keybindClashes'
import type { KeybindRecording } from '@/shell/shortcuts/keybinds'
import { isModifier } from '@/shell/shortcuts/keyNames'

/** Takes the next combination that is pressed as the keybind of an action. */
export function useKeybindRecording() {
  const { config, shortcutsManager, tracking } = useServices()
  const recordingShortcut = shallowRef<string | null>(null)

  function toggle(alias: string): void {
    if (shortcutsManager.isRecording) return stop()
    recordingShortcut.value = alias
    shortcutsManager.setRecording(true)
    window.addEventListener('keyup', finish)
  }

  function finish(event: KeyboardEvent): void {
    // Escape ends it, and Tab, which leads on.
    if (!shortcutsManager.isRecording) return stop()
    const alias = recordingShortcut.value
    const recorded = shortcutsManager.recording
    // The key that began the recording is let go before anything is recorded.
    if (!alias || !recorded) return
    const isModifierHeld = shortcutsManager.parseKeySet(event, false).length > 1
    if (isModifierHeld) return
    if (recorded.keySet.every(isModifier)) return stop()
    // In the window Super is one more Ctrl. For the other programs it is a key of its own.
    const isSuper = alias === QUICK_CAPTURE_ALIAS && config.os !== 'mac' && recorded.keySet.includes('meta')
    // The recording goes on, so that others can be pressed at once.
    if (!isSuper && isKeptByTexts(alias, recorded)) return

    stop()
    const keybind = isSuper ? recorded.keybind.replace('meta', 'super') : recorded.keybind
    shortcutsManager.setCustomKeybinds(alias, { ...recorded, keybind })
    tracking.trackEventV2('Settings', { action: 'Change Keybind', source: alias, sourceMeta: keybind })
  }

  /** Without Ctrl, Alt or Super, most keys write, erase or move the caret. Only a list has another use for them. */
  function isKeptByTexts(alias: string, { isForTexts, keySet }: KeybindRecording): boolean {
    const isPlain = !keySet.some(name => /^(?:ctrl|alt|meta|f\d+)$/.test(name))
    return isForTexts || (isPlain && !isOfList(shortcutsManager.keybinds[alias]?.namespace ?? ''))
  }

  function stop(): void {
    window.removeEventListener('keyup', finish)
    shortcutsManager.setRecording(false)
    recordingShortcut.value = null
  }
  onBeforeUnmount(stop)

  return { recordingShortcut, toggle }
}
