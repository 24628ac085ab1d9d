import { digits, keyNamesByCode, letters } from '@/shared/keyCodes'

const modifiers = ['meta', 'ctrl', 'alt', 'shift'] as const

/** The name of a key to the code of the physical key that carries it on a US keyboard. */
export const normalizedKeyNames: Readonly<Record<string, string>> = {
  ...Object.fromEntries(Object.values(keyNamesByCode).map(name => [name, name])),
  ...Object.fromEntries(letters.map(name => [name, `key${name}`])),
  ...Object.fromEntries(digits.map(name => [name, `digit${name}`])),
  esc: 'escape',
  // Only Quick Capture has it. In the window it is called "meta", and counts as Ctrl.
  super: 'super',
  '*': 'numpadmultiply',
  plus: 'numpadadd',
  ';': 'semicolon',
  '=': 'equal',
  ',': 'comma',
  '-': 'minus',
  '.': 'period',
  '/': 'slash',
  '`': 'backquote',
  '[': 'bracketleft',
  '\\': 'backslash',
  ']': 'bracketright',
  "'": 'quote',
}

/** The two side buttons of a mouse. */
export const mouseButtonNames: Readonly<Record<number, string>> = { 3: 'mousebutton4', 4: 'mousebutton5' }

/** Letters of any script are keys too, and all signs. */
export function isKeyName(name: string): boolean {
  return name in normalizedKeyNames || Object.values(mouseButtonNames).includes(name) || /^[!-~\p{L}]$/u.test(name)
}

export function isModifier(name: string): boolean {
  return modifiers.some(modifier => modifier === name)
}

export function splitKeybind(keybind: string): string[] {
  return keybind
    .split('+')
    .map(name => name.trim().toLowerCase())
    .filter(Boolean)
}

/** Modifiers first, in their one order, and each name once. */
function inOrder(names: readonly string[]): string[] {
  const present = modifiers.filter(modifier => names.includes(modifier))
  return [...new Set([...present, ...names])]
}

/** What the key at this place writes on a US keyboard. */
export function placeOf({ keyCode }: KeyboardEvent): string {
  return keyNamesByCode[keyCode] ?? String.fromCharCode(keyCode).toLowerCase()
}

/**
 * A key is called by what it writes, as menus show it: on a German keyboard "\" is at the place of "[". Its place counts
 * if that is no Latin letter or sign, and with Shift or Alt, which change what it writes.
 */
function nameOf(event: KeyboardEvent): string {
  const { key, shiftKey, altKey } = event
  if (shiftKey || altKey || !/^[!-~\p{Script=Latin}]$/u.test(key)) return placeOf(event)
  return key === '+' ? 'plus' : key.toLowerCase()
}

export function keySetOf(event: KeyboardEvent, normalize: boolean, name = nameOf(event)): string[] {
  const key = normalize ? (normalizedKeyNames[name] ?? name) : name
  const held = { ctrl: event.ctrlKey, shift: event.shiftKey, alt: event.altKey, meta: event.metaKey }
  return inOrder([key, ...modifiers.filter(modifier => held[modifier])])
}

/** Off the Mac, the Windows key counts as Ctrl, so that "meta+w" is one keybind for every system. */
export function keyStringOf(names: readonly string[], isMac: boolean, normalize: boolean): string {
  const platformNames = isMac || names.includes('ctrl') ? names : names.map(name => (name === 'meta' ? 'ctrl' : name))
  const ordered = inOrder(platformNames)
  return (normalize ? ordered.map(name => normalizedKeyNames[name] ?? name) : ordered).join('+')
}
