const controls = 'button, a[href], select, summary, [role="button"], [role="menuitem"], [role="option"], [role="tab"]'

/** Enter and Space belong to a control that has the focus: it acts on them when the key comes up. */
export function pressesFocusedControl(event: KeyboardEvent): boolean {
  const isPress = event.key === 'Enter' || event.key === ' '
  const hasModifier = event.ctrlKey || event.metaKey || event.altKey || event.shiftKey
  return isPress && !hasModifier && event.target instanceof Element && event.target.closest(controls) !== null
}

/** The page editor is none: it switches the namespace "editor-inactive" by itself. */
export function isTextField(target: EventTarget | null): boolean {
  if (!(target instanceof HTMLElement)) return false
  const isCodeEditor = target.tagName === 'DIV' && target.className === 'cm-content'
  return target.tagName === 'INPUT' || target.tagName === 'TEXTAREA' || isCodeEditor
}

/** Whatever a letter is bound to, in a text it is written. */
export function writesText({ key, ctrlKey, metaKey, altKey, target }: KeyboardEvent): boolean {
  if (key.length !== 1 || ctrlKey || metaKey || altKey) return false
  return isTextField(target) || (target instanceof HTMLElement && target.isContentEditable)
}
