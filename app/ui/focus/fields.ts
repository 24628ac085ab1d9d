/** The text field or page that gets the letters while the element has the focus. Null for a button, for example. */
export function fieldAt(element: EventTarget | null): HTMLElement | null {
  if (!(element instanceof HTMLElement)) return null
  const field = element.closest<HTMLElement>('input, textarea, [contenteditable]')
  return field?.getAttribute('contenteditable') === 'false' ? null : field
}

/** Whether any field or page has the focus at this moment. */
export function isWriting(): boolean {
  return fieldAt(document.activeElement) !== null
}

export function hasModifier({ ctrlKey, metaKey, altKey }: KeyboardEvent | MouseEvent): boolean {
  return ctrlKey || metaKey || altKey
}

/** What the key writes. Null for any other key. With Alt many keyboards write characters that have no key of their own. */
export function letterOf(event: KeyboardEvent): string | null {
  const { key, ctrlKey, altKey, metaKey } = event
  if (key.length !== 1 || metaKey) return null
  return !(ctrlKey || altKey) || (altKey && !/\w/.test(key)) ? key : null
}

/** The code of a key that an input method has taken, whatever its name says. */
const COMPOSED = 229

export function isComposed(key: KeyboardEvent): boolean {
  return key.isComposing || key.keyCode === COMPOSED
}

/** Whether the key writes a letter or begins a new line. */
export function writes(key: KeyboardEvent): boolean {
  return letterOf(key) !== null || isComposed(key) || (key.key === 'Enter' && !hasModifier(key))
}
