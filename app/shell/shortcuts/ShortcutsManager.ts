import { shallowRef } from 'vue'
import type { AppServices } from '@/services'
import { hasModifier, isWriting } from '@/ui/focus/fields'
import { needsBrowser } from '@/ui/focus/pressAgain'
import { createTooltip } from '@/ui/tooltip/tooltipMarkup'
import { availableShortcuts } from './availableShortcuts'
import { QUICK_CAPTURE_ALIAS } from './defaultKeybinds'
import { isKeptByText, pressesFocusedControl } from './focusedControl'
import { KeybindTable } from './KeybindTable'
import { asList, isOfList, wordsOf } from './keybindClashes'
import type { CustomKeybind, Keybind, KeybindRecording, ShortcutHandler, ShortcutNamespace } from './keybinds'
import { isKeptByBrowser } from './isKeptByBrowser'
import { tooltipKeys, tooltipMarkup, tooltipName } from './keyHints'
import { isKeyName, keySetOf, keyStringOf, mouseButtonNames, placeOf, splitKeybind } from './keyNames'
import { Namespaces } from './Namespaces'

declare module '@/services' {
  interface AppServices {
    shortcutsManager: ShortcutsManager
  }
}

export interface ShortcutRegistration {
  keys: string
  alias: string
  namespace: string | string[]
  condition?: () => boolean
  handler: ShortcutHandler
}

const ALWAYS_ACTIVE = 'always-active'
const MODAL = 'modal'

/** They close a search or picture that lies above the page. */
const leadToPage = new Set<string>([
  availableShortcuts.NEW_DOCUMENT,
  availableShortcuts.TABS_NEW,
  availableShortcuts.BACK,
  availableShortcuts.FORWARD,
  availableShortcuts.MY_DAY_NEXT_DAY,
  availableShortcuts.MY_DAY_PREVIOUS_DAY,
  availableShortcuts.MY_DAY_TODAY,
])
const menus = ['dropdown', 'context-menu']
/** These keys keep their usual effect even while a keybind is recorded. */
const unrecordable = ['escape', 'enter', 'shift+enter', 'meta+w', 'ctrl+w', 'meta+q', 'ctrl+q']
/** With another meaning, these keys would no longer lead to the controls. */
const focusKeys = ['tab', 'shift+tab']

/** All keys of the window. Screens bind actions by name; which keys they have is decided here. */
export class ShortcutsManager {
  readonly availableShortcuts = availableShortcuts
  private readonly isMac: boolean
  private readonly table: KeybindTable
  private readonly namespaces = new Namespaces()

  /** By alias. Actions without keys are here too, since the person may give them some. */
  private readonly handlers = new Map<string, ShortcutHandler>()
  /** What is bound to each combination of keys, the newest first. */
  private readonly shortcuts = new Map<string, ShortcutRegistration[]>()

  private readonly recordingIsOn = shallowRef(false)
  private readonly latestRecording = shallowRef<KeybindRecording | null>(null)

  constructor(private readonly services: Pick<AppServices, 'config' | 'appStorage' | 'modalStack' | 'notification'>) {
    this.isMac = services.config.os === 'mac'
    this.table = new KeybindTable(services.appStorage, this.isMac)
    this.enableNamespace(ALWAYS_ACTIVE)
    this.listen()
    this.handleSystemShortcutsChanged(QUICK_CAPTURE_ALIAS, this.table.firstKeybind(QUICK_CAPTURE_ALIAS), '')
  }

  // Binding

  registerShortcut(aliases: string | string[], handler: ShortcutHandler): void {
    for (const alias of asList(aliases)) this.registerAlias(alias, handler)
  }

  registerAlias(alias: string, handler: ShortcutHandler): void {
    const entry = this.keybinds[alias]
    const { platform, os } = this.services.config
    if (!entry || entry.notAllowed?.some(word => word === platform || word === os)) return

    const { namespace, condition } = entry
    this.handlers.set(alias, handler)
    for (const keys of this.table.keyStringsOf(alias)) {
      this.shortcuts.set(keys, [{ keys, alias, namespace, condition, handler }, ...this.othersUnder(keys, alias)])
    }
  }

  removeShortcut(...aliases: string[]): void {
    for (const alias of aliases) {
      this.handlers.delete(alias)
      this.unfile(alias)
    }
  }

  isShortcutRegistered(alias: string): boolean {
    return this.table.keyStringsOf(alias).some(keys => this.shortcuts.get(keys)?.some(known => known.alias === alias))
  }

  /** Does what the keys of the action would do. */
  runShortcut(alias: string): void {
    this.handlers.get(alias)?.()
  }

  /** Drops every binding; the screens that stay bind theirs again. */
  clear(): void {
    this.handlers.clear()
    this.shortcuts.clear()
  }

  private unfile(alias: string): void {
    for (const keys of this.table.keyStringsOf(alias)) this.shortcuts.set(keys, this.othersUnder(keys, alias))
  }

  private othersUnder(keys: string, alias: string): ShortcutRegistration[] {
    return (this.shortcuts.get(keys) ?? []).filter(registration => registration.alias !== alias)
  }

  // Namespaces

  get currentNamespaces(): Readonly<Partial<Record<ShortcutNamespace, boolean>>> {
    return this.namespaces.current
  }

  enableNamespace(name: ShortcutNamespace, isExclusive = false): void {
    this.namespaces.enable(name, isExclusive)
  }

  disableNamespace(name: ShortcutNamespace): void {
    this.namespaces.disable(name)
  }

  // Presses

  getEnabledShortcuts(keyString: string): ShortcutRegistration[] {
    const registrations = this.shortcuts.get(keyString.toLowerCase()) ?? []
    return registrations.filter(registration => this.isEnabled(registration))
  }

  private isEnabled({ alias, namespace }: ShortcutRegistration): boolean {
    const { modalStack } = this.services
    const expressions = asList(namespace)
    const words = expressions.flatMap(wordsOf)
    if (words.includes(ALWAYS_ACTIVE)) return true
    const passesModals = words.includes(MODAL) || (leadToPage.has(alias) && modalStack.mayLeave())
    if (modalStack.isOpen() && !passesModals) return false
    const isOn = expressions.some(expression => wordsOf(expression).every(word => this.isOn(word)))
    return isOn && !(isWriting() && isOfList(namespace))
  }

  /** The plain keys of a list must not act through a menu that lies above it. */
  private isOn(word: string): boolean {
    const isCovered = word === 'editor-inactive' && menus.some(menu => this.namespaces.isOn(menu))
    return !isCovered && this.namespaces.isOn(word)
  }

  /** Does only one thing for each press. The latest binding comes first, since it belongs to the screen in use. */
  evaluateShortcuts(registrations: ShortcutRegistration[], event?: Event): void {
    const registration = registrations.find(({ condition }) => condition?.() ?? true)
    if (registration && leadToPage.has(registration.alias)) void this.services.modalStack.hideAll()
    registration?.handler(event)
  }

  parseKeySet(event: KeyboardEvent, normalize = true): string[] {
    return keySetOf(event, normalize)
  }

  createKeyString(names: string[], normalize = true): string {
    return keyStringOf(names, this.isMac, normalize)
  }

  private listen(): void {
    document.addEventListener('keydown', event => this.handleRecordedKeys(event), { capture: true })
    document.addEventListener('keydown', event => this.handleKeyDown(event))
    document.addEventListener('mouseup', event => this.handleMouseUp(event))
  }

  /** What the person has recorded comes before the keys of the text, which would use up Ctrl+B. */
  private handleRecordedKeys(event: KeyboardEvent): void {
    if (this.isRecording || isTaken(event) || !hasModifier(event) || isKeptByText(event)) return
    this.fire(this.recordedFor(this.parseKeySet(event)), event)
  }

  private handleKeyDown(event: KeyboardEvent): void {
    if (isTaken(event)) return
    if (this.isRecording) return this.recordKeybinds(event)
    if (event.defaultPrevented || pressesFocusedControl(event) || isKeptByText(event)) return
    // What was recorded, maybe on another keyboard, also counts for the place of its key.
    const atPlace = this.recordedFor(keySetOf(event, true, placeOf(event)))
    this.fire([...this.enabledFor(this.parseKeySet(event)), ...atPlace], event)
  }

  private recordedFor(keySet: string[]): ShortcutRegistration[] {
    return this.enabledFor(keySet).filter(({ alias }) => alias in this.table.custom)
  }

  private enabledFor(keySet: string[]): ShortcutRegistration[] {
    return this.getEnabledShortcuts(this.createKeyString(keySet))
  }

  private handleMouseUp(event: MouseEvent): void {
    const name = mouseButtonNames[event.button]
    if (!name) return
    stop(event)
    this.fire(this.getEnabledShortcuts(name), event)
  }

  private fire(enabled: ShortcutRegistration[], event: Event): void {
    if (enabled.length === 0) return
    stop(event)
    this.evaluateShortcuts(enabled, event)
  }

  // Hints

  /** HTML for tooltips: the action's name and its keys. */
  getShortcutTooltipString(alias: string, title = tooltipName(alias)): string {
    const keybind = this.table.firstKeybind(alias)
    if (!keybind) return ''
    return this.isKept(keybind) ? createTooltip(title) : tooltipMarkup(title, keybind, this.isMac)
  }

  getTooltipKeys(keybind: string | string[]): string[] {
    const shown = asList(keybind)[0] ?? ''
    return this.isKept(shown) ? [] : tooltipKeys(shown, this.isMac)
  }

  private isKept(keybind: string): boolean {
    return isKeptByBrowser(keybind, this.services.config.platform)
  }

  // Recording

  get isRecording(): boolean {
    return this.recordingIsOn.value
  }

  get recording(): KeybindRecording | null {
    return this.latestRecording.value
  }

  setRecording(isOn: boolean): void {
    this.recordingIsOn.value = isOn
    if (isOn) this.latestRecording.value = null
  }

  private recordKeybinds(event: KeyboardEvent): void {
    const keySet = this.parseKeySet(event, false)
    const keybind = keySet.join('+')
    if (focusKeys.includes(keybind)) return this.setRecording(false)
    if (unrecordable.includes(keybind)) return
    stop(event)
    this.latestRecording.value = {
      keySet,
      keybind,
      keyString: this.createKeyString(keySet),
      isForTexts: needsBrowser(event),
    }
    if (keySet.includes('esc')) this.recordingIsOn.value = false
  }

  // The user's own keybinds

  /** Alias to the keybind in force. */
  get keybinds(): Readonly<Record<string, Keybind>> {
    return this.table.keybinds
  }

  setCustomKeybinds(alias: string, custom: CustomKeybind): void {
    this.latestRecording.value = null
    this.changeCustomKeybinds(this.table.customWith(alias, custom))
  }

  clearCustomShortcuts(): void {
    this.changeCustomKeybinds({})
  }

  exportCustomShortcuts(): string {
    return this.table.toExportText()
  }

  validateCustomShortcutsString(text: string): boolean {
    return this.table.fromExportText(text) !== null
  }

  importCustomShortcuts(text: string): void {
    const imported = this.table.fromExportText(text)
    if (!imported) return
    for (const [alias, custom] of Object.entries(imported)) this.setCustomKeybinds(alias, custom)
    this.services.notification.show({
      component: () => import('@/ui/notifications/MiscNotification.vue'),
      bind: { displayText: 'Keybinds configuration imported' },
    })
  }

  /** Actions that are bound at the moment move to their new keys. */
  private changeCustomKeybinds(next: Readonly<Record<string, CustomKeybind>>): void {
    const current = this.table.custom
    const changed = Object.keys({ ...current, ...next }).filter(alias => current[alias] !== next[alias])
    const previousKeybinds = changed.map(alias => this.table.firstKeybind(alias))

    for (const alias of changed) this.unfile(alias)
    this.table.replaceCustom(next)
    changed.forEach((alias, index) => {
      const handler = this.handlers.get(alias)
      if (handler) this.registerAlias(alias, handler)
      this.handleSystemShortcutsChanged(alias, this.table.firstKeybind(alias), previousKeybinds[index] ?? '')
    })
  }

  /** The host binds the one keybind that works outside the window. */
  private handleSystemShortcutsChanged(alias: string, keybind: string, previous: string): void {
    const isKnown = splitKeybind(keybind).every(isKeyName)
    if (alias === QUICK_CAPTURE_ALIAS && isKnown) window.hostBridge?.setQCShortcut(previous, keybind)
  }
}

/** The system takes some keys to write a character, as Linux does with Ctrl+Shift+U. */
function isTaken({ code, isComposing, key }: KeyboardEvent): boolean {
  return !code || isComposing || key === 'Process'
}

function stop(event: Event): void {
  event.preventDefault()
  event.stopPropagation()
}
