// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import type { RuntimeConfig } from '@/shared/config'
import { BrowserStorage } from '@/storage/AppStorage'
import { ModalStack } from '@/ui/modal/ModalStack'
import { NotificationService } from '@/ui/notifications/NotificationService'
import { defaultKeybinds } from './defaultKeybinds'
import { asList, canClash } from './keybindClashes'
import { keyNamesByCode } from '@/shared/keyCodes'
import { keyStringOf, normalizedKeyNames, splitKeybind } from './keyNames'
import { ShortcutsManager } from './ShortcutsManager'

let modalStack: ModalStack

function createManager(
  os: RuntimeConfig['os'] = 'linux',
  platform: RuntimeConfig['platform'] = 'desktop',
): ShortcutsManager {
  modalStack = new ModalStack()
  const config = { os, platform } as RuntimeConfig
  const services = { config, modalStack, appStorage: new BrowserStorage(), notification: new NotificationService() }
  return new ShortcutsManager(services)
}

/** Presses a keybind such as "ctrl+k" as a browser reports it. */
function press(keybind: string, target: EventTarget = document.body): KeyboardEvent {
  const names = splitKeybind(keybind)
  const name = names.at(-1)!
  const event = new KeyboardEvent('keydown', {
    keyCode: Number(Object.keys(keyNamesByCode).find(code => keyNamesByCode[Number(code)] === name)),
    code: normalizedKeyNames[name],
    key: name === 'enter' ? 'Enter' : name,
    ctrlKey: names.includes('ctrl'),
    shiftKey: names.includes('shift'),
    altKey: names.includes('alt'),
    metaKey: names.includes('meta'),
    bubbles: true,
    cancelable: true,
  })
  target.dispatchEvent(event)
  return event
}

beforeEach(() => {
  localStorage.clear()
  document.body.replaceChildren()
  const addListener = vi.spyOn(document, 'addEventListener')
  return () => {
    // Removes the manager's listeners, which otherwise stay for as long as the window.
    for (const added of addListener.mock.calls) document.removeEventListener(...added)
    addListener.mockRestore()
  }
})

test('no press can mean two actions of one screen', () => {
  const keysOf = (alias: string) =>
    asList(defaultKeybinds[alias]!.keybind).map(text => keyStringOf(splitKeybind(text), false, true))
  const aliases = Object.keys(defaultKeybinds)
  const clashes = aliases.flatMap((alias, index) =>
    aliases
      .slice(index + 1)
      .filter(other => canClash(defaultKeybinds[alias]!, defaultKeybinds[other]!))
      .filter(other => keysOf(alias).some(keys => keysOf(other).includes(keys)))
      .map(other => `${alias} / ${other}`),
  )
  expect(clashes).toEqual([])
})

test.each([
  { os: 'linux', keys: 'ctrl+n', fires: true },
  { os: 'linux', keys: 'meta+n', fires: true },
  { os: 'mac', keys: 'meta+n', fires: true },
  { os: 'mac', keys: 'ctrl+n', fires: false },
  { os: 'linux', keys: 'ctrl+shift+n', fires: false },
] as const)('on $os, $keys makes a new page: $fires', ({ os, keys, fires }) => {
  const manager = createManager(os)
  const handler = vi.fn()
  manager.enableNamespace('sidebar')
  manager.registerShortcut(manager.availableShortcuts.NEW_DOCUMENT, handler)
  expect([press(keys).defaultPrevented, handler.mock.calls.length]).toEqual([fires, fires ? 1 : 0])
})

const pressOther = (keys: KeyboardEventInit) =>
  new KeyboardEvent('keydown', { code: 'Minus', ctrlKey: true, bubbles: true, cancelable: true, ...keys })

test.each([
  { key: '\\', keyCode: 219, means: 'ctrl+\\' },
  { key: '[', keyCode: 56, means: 'ctrl+[' },
  { key: 'ß', keyCode: 219, means: 'ctrl+ß' },
  { key: '+', keyCode: 187, means: 'ctrl+plus' },
  { key: '?', keyCode: 188, shiftKey: true, means: 'ctrl+shift+,' },
  { key: 'х', keyCode: 219, means: 'ctrl+[' },
  { key: 'ч', keyCode: 88, means: 'ctrl+x' },
])('Ctrl with the key that writes $key means $means', ({ means, ...keys }) => {
  expect(createManager().parseKeySet(pressOther(keys), false).join('+')).toBe(means)
})

test.each([
  { name: 'at its place', keybind: 'ctrl+[', keys: { key: 'ß', keyCode: 219 } },
  { name: 'by its sign', keybind: 'ctrl+#', keys: { key: '#', keyCode: 191 } },
])('a key that was recorded on another keyboard is found $name, also after a restart', ({ keybind, keys }) => {
  const { OPEN_SETTINGS } = createManager().availableShortcuts
  createManager().setCustomKeybinds(OPEN_SETTINGS, { keybind, keyString: '' })
  createManager().registerShortcut(OPEN_SETTINGS, vi.fn())
  expect(document.body.dispatchEvent(pressOther(keys))).toBe(false)
})

test('keys rest where they would disturb', () => {
  const manager = createManager()
  const { VIEW_STATUS, OPEN_SETTINGS } = manager.availableShortcuts
  const [status, settings] = [vi.fn(), vi.fn()]
  manager.registerShortcut(VIEW_STATUS, status)
  manager.registerShortcut(OPEN_SETTINGS, settings)
  const fired = (keybind: string, target?: EventTarget) => press(keybind, target).defaultPrevented

  expect(fired('s')).toBe(false)
  manager.enableNamespace('view')
  expect(fired('s')).toBe(true)

  const text = Object.assign(document.createElement('div'), { tabIndex: 0 })
  text.setAttribute('contenteditable', 'true')
  for (const field of [document.createElement('input'), text]) {
    document.body.appendChild(field).focus()
    expect([fired('s', field), fired('ctrl+,', field)]).toEqual([false, true])
    field.blur()
  }

  const taken = { key: 'Process', keyCode: 229, code: 'Comma', ctrlKey: true, bubbles: true, cancelable: true }
  expect(document.body.dispatchEvent(new KeyboardEvent('keydown', taken))).toBe(true)

  manager.enableNamespace('context-menu', true)
  expect(fired('s')).toBe(false)
  manager.disableNamespace('context-menu')
  expect(fired('s')).toBe(true)

  void modalStack.show({ component: { render: () => null } })
  expect([fired('s'), fired('ctrl+,')]).toEqual([false, true])
  expect([status.mock.calls.length, settings.mock.calls.length]).toEqual([2, 3])
})

test('a key that leads to another page closes a search, and leaves a question to be answered', () => {
  const manager = createManager()
  const openNewPage = vi.fn()
  manager.enableNamespace('sidebar')
  manager.registerShortcut(manager.availableShortcuts.NEW_DOCUMENT, openNewPage)
  const component = { render: () => null }

  void modalStack.show({ component, givesWay: true })
  press('ctrl+n')
  expect([openNewPage.mock.calls.length, modalStack.isOpen()]).toEqual([1, false])

  void modalStack.show({ component, givesWay: true })
  void modalStack.show({ component })
  press('ctrl+n')
  expect([openNewPage.mock.calls.length, modalStack.list().length]).toEqual([1, 2])
})

test('a focused button keeps Enter, and a control the keys that it has used', () => {
  const manager = createManager()
  const handler = vi.fn()
  manager.enableNamespace('view')
  manager.registerShortcut([manager.availableShortcuts.VIEW_PAGE_OPEN, manager.availableShortcuts.VIEW_DOWN], handler)
  const button = document.body.appendChild(document.createElement('button'))
  const list = document.body.appendChild(document.createElement('div'))
  list.addEventListener('keydown', event => event.preventDefault())
  press('enter', button)
  press('arrowdown', list)
  expect(handler).not.toHaveBeenCalled()
  press('arrowdown', button)
  expect(handler).toHaveBeenCalledOnce()
})

test('a recorded keybind takes its keys from another action, at once and after a restart', () => {
  const manager = createManager()
  const { OPEN_SEARCH, NEW_DOCUMENT } = manager.availableShortcuts
  const [search, newPage] = [vi.fn(), vi.fn()]
  for (const name of ['header', 'sidebar'] as const) manager.enableNamespace(name)
  manager.registerShortcut(OPEN_SEARCH, search)
  manager.registerShortcut(NEW_DOCUMENT, newPage)

  manager.setRecording(true)
  expect([press('ctrl+w').defaultPrevented, manager.recording]).toEqual([false, null])
  press('ctrl+n')
  expect([newPage.mock.calls.length, manager.recording?.keybind]).toEqual([0, 'ctrl+n'])
  const { recording } = manager
  manager.setRecording(false)
  manager.setCustomKeybinds(OPEN_SEARCH, recording!)

  press('ctrl+n')
  expect([search.mock.calls.length, newPage.mock.calls.length]).toEqual([1, 0])
  expect(manager.getShortcutTooltipString(NEW_DOCUMENT)).toBe('')
  expect(createManager().keybinds[NEW_DOCUMENT]?.keybind).toBe('')

  manager.clearCustomShortcuts()
  press('ctrl+n')
  press('ctrl+k')
  expect([search.mock.calls.length, newPage.mock.calls.length]).toEqual([2, 1])
})

test('Tab leads on, also while a keybind is recorded', () => {
  const manager = createManager()
  manager.setRecording(true)
  expect([press('tab').defaultPrevented, manager.recording, manager.isRecording]).toEqual([false, null, false])
})

test('a recorded keybind comes before the keys of the text, and the built-in ones after them', () => {
  const manager = createManager()
  const { NEW_DOCUMENT, TOGGLE_SIDEBAR } = manager.availableShortcuts
  const [toggle, makeBold] = [vi.fn(), vi.fn((event: Event) => event.preventDefault())]
  manager.enableNamespace('sidebar')
  manager.registerShortcut([TOGGLE_SIDEBAR, NEW_DOCUMENT], toggle)
  manager.setCustomKeybinds(TOGGLE_SIDEBAR, { keybind: 'ctrl+b', keyString: '' })
  const text = document.body.appendChild(document.createElement('textarea'))
  text.addEventListener('keydown', makeBold)
  press('ctrl+b', text)
  expect([toggle.mock.calls.length, makeBold.mock.calls.length]).toEqual([1, 0])
  press('ctrl+n', text)
  expect([toggle.mock.calls.length, makeBold.mock.calls.length]).toEqual([1, 1])
})

test.each(['b', 'ctrl+z', 'ctrl+shift+v'])(
  'in a text, %s does what it always does, also when it was recorded',
  keybind => {
    const manager = createManager()
    const { OPEN_SETTINGS } = manager.availableShortcuts
    manager.registerShortcut(OPEN_SETTINGS, vi.fn())
    manager.setCustomKeybinds(OPEN_SETTINGS, { keybind, keyString: '' })
    const field = document.body.appendChild(document.createElement('input'))
    expect([press(keybind, field), press(keybind)].map(event => event.defaultPrevented)).toEqual([false, true])
  },
)

test('keybinds travel as one line of text, and nothing else does', () => {
  const manager = createManager()
  const { BACK } = manager.availableShortcuts
  manager.setCustomKeybinds(BACK, { keybind: 'ctrl+shift+b', keyString: '' })
  const text = manager.exportCustomShortcuts()
  expect(atob(text)).toMatch(/^\[vln-shortcuts\]:\{/)

  localStorage.clear()
  const other = createManager('mac')
  other.importCustomShortcuts(`  ${text}\n`)
  expect(other.keybinds[BACK]).toMatchObject({ keybind: 'ctrl+shift+b', keyString: 'ctrl+shift+keyb' })

  const invalid = ['', 'nonsense', btoa('{}'), btoa('[vln-shortcuts]:{'), btoa('[vln-shortcuts]:{"a":{"keybind":1}}')]
  const script = btoa('[vln-shortcuts]:{"a":{"keybind":"<img src=x onerror=alert(1)>","keyString":""}}')
  expect([...invalid, script].map(each => other.validateCustomShortcutsString(each))).not.toContain(true)
})

test.each([
  { stored: 'no json', keybind: 'meta+n' },
  { stored: '{"sidebar:new page":{"keybind":"<b>","keyString":""}}', keybind: 'meta+n' },
  { stored: '{"sidebar:new page":{"keybind":"f2","keyString":"f2"}}', keybind: 'f2' },
])('of the stored text $stored, the keybind $keybind holds', ({ stored, keybind }) => {
  new BrowserStorage().set('customKeybinds', stored)
  expect(createManager().keybinds['sidebar:new page']?.keybind).toBe(keybind)
})

test.each([
  { os: 'mac', platform: 'desktop', keys: ['⌘', 'N'] },
  { os: 'linux', platform: 'desktop', keys: ['Ctrl', 'N'] },
  // The browser opens a window of its own with them.
  { os: 'linux', platform: 'web', keys: [] },
] as const)('hints on $os ($platform) show $keys', ({ os, platform, keys }) => {
  const manager = createManager(os, platform)
  const hint = document.createElement('div')
  hint.innerHTML = manager.getShortcutTooltipString(manager.availableShortcuts.NEW_DOCUMENT, '<i>Page</i>')
  expect([...hint.querySelectorAll('.tooltip-button')].map(key => key.textContent)).toEqual(keys)
  expect(hint.textContent).toContain('<i>Page</i>')
})
