const modifiers = ['meta', 'ctrl', 'alt', 'shift'] as const
const letters = [...'abcdefghijklmnopqrstuvwxyz']
const digits = [...'0123456789']
const functionKeys = Array.from({ length: 24 }, (_, index) => `f${index + 1}`)

const codeOf = (name: string) => name.toUpperCase().charCodeAt(0)

/** The key code of a keyboard event to the name of the key. */
export const keyNamesByCode: Readonly<Record<number, string>> = {
  8: 'backspace',
  9: 'tab',
  13: 'enter',
  16: 'shift',
  17: 'ctrl',
  18: 'alt',
  20: 'capslock',
  27: 'esc',
  32: 'space',
  33: 'pageup',
  34: 'pagedown',
  35: 'end',
  36: 'home',
  37: 'arrowleft',
  38: 'arrowup',
  39: 'arrowright',
  40: 'arrowdown',
  45: 'insert',
  46: 'delete',
  91: 'meta',
  92: 'meta',
  93: 'meta',
  106: '*',
  107: 'plus',
  109: '-',
  110: '.',
  111: '/',
  186: ';',
  187: '=',
  188: ',',
  189: '-',
  190: '.',
  191: '/',
  192: '`',
  219: '[',
  220: '\\',
  221: ']',
  222: "'",
  ...Object.fromEntries([...letters, ...digits].map(name => [codeOf(name), name])),
  ...Object.fromEntries(digits.map((name, index) => [96 + index, name])),
  ...Object.fromEntries(functionKeys.map((name, index) => [112 + index, name])),
}

/** The name of a key to the code of the physical key that carries it on a US keyboard. */
export const normalizedKeyNames: Readonly<Record<string, string>> = {
  ...Object.fromEntries(Object.values(keyNamesByCode).map(name => [name, name])),
  ...Object.fromEntries(letters.map(name => [name, `key${name}`])),
  ...Object.fromEntries(digits.map(name => [name, `digit${name}`])),
  esc: 'escape',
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

/** Letters of any script are keys too. */
export function isKeyName(name: string): boolean {
  return name in normalizedKeyNames || Object.values(mouseButtonNames).includes(name) || /^\p{L}$/u.test(name)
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
export function inOrder(names: readonly string[]): string[] {
  const present = modifiers.filter(modifier => names.includes(modifier))
  return [...new Set([...present, ...names])]
}

export function keySetOf(event: KeyboardEvent, normalize: boolean): string[] {
  const name = keyNamesByCode[event.keyCode] ?? String.fromCharCode(event.keyCode).toLowerCase()
  const key = normalize ? (normalizedKeyNames[name] ?? event.code.toLowerCase()) : name
  const held = { ctrl: event.ctrlKey, shift: event.shiftKey, alt: event.altKey, meta: event.metaKey }
  return inOrder([key, ...modifiers.filter(modifier => held[modifier])])
}

/** Off the Mac, the Windows key counts as Ctrl, so that "meta+w" is one keybind for every system. */
export function keyStringOf(names: readonly string[], isMac: boolean, normalize: boolean): string {
  const platformNames = isMac || names.includes('ctrl') ? names : names.map(name => (name === 'meta' ? 'ctrl' : name))
  const ordered = inOrder(platformNames)
  return (normalize ? ordered.map(name => normalizedKeyNames[name] ?? name) : ordered).join('+')
}
