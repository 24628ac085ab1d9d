/** The number and the name by which Linux knows the keys whose name is not their character. */
const namedKeys: Record<string, [keysym: number, name: string]> = {
  space: [0x20, 'space'],
  plus: [0xffab, 'KP_Add'],
  backspace: [0xff08, 'BackSpace'],
  tab: [0xff09, 'Tab'],
  enter: [0xff0d, 'Return'],
  esc: [0xff1b, 'Escape'],
  home: [0xff50, 'Home'],
  arrowleft: [0xff51, 'Left'],
  arrowup: [0xff52, 'Up'],
  arrowright: [0xff53, 'Right'],
  arrowdown: [0xff54, 'Down'],
  pageup: [0xff55, 'Prior'],
  pagedown: [0xff56, 'Next'],
  end: [0xff57, 'End'],
  insert: [0xff63, 'Insert'],
  delete: [0xffff, 'Delete'],
}
const signNames: Record<string, string> = {
  '*': 'KP_Multiply',
  '-': 'minus',
  '.': 'period',
  '/': 'slash',
  ';': 'semicolon',
  '=': 'equal',
  ',': 'comma',
  '`': 'grave',
  '[': 'bracketleft',
  '\\': 'backslash',
  ']': 'bracketright',
  "'": 'apostrophe',
}
const BEFORE_F1 = 0xffbd

export function keysymOf(key: string): number {
  if (/^f\d+$/.test(key)) return BEFORE_F1 + Number(key.slice(1))
  return namedKeys[key]?.[0] ?? (key.length === 1 ? key.charCodeAt(0) : -1)
}

export function keysymName(key: string): string {
  return namedKeys[key]?.[1] ?? signNames[key] ?? (key.length === 1 ? key : key.toUpperCase())
}
