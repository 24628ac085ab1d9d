/** The field or text in which letters are written while the element has the focus. */
export function fieldAt(element: EventTarget | null): HTMLElement | null {
  if (!(element instanceof HTMLElement)) return null
  const field = element.closest<HTMLElement>('input, textarea, [contenteditable]')
  return field?.getAttribute('contenteditable') === 'false' ? null : field
}

/** Somebody writes at this moment, wherever that is. */
export function isWriting(): boolean {
  return fieldAt(document.activeElement) !== null
}

export function hasModifier({ ctrlKey, metaKey, altKey }: KeyboardEvent | MouseEvent): boolean {
  return ctrlKey || metaKey || altKey
}
