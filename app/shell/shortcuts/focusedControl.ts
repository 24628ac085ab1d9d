import { fieldAt, hasModifier } from '@/ui/focus/fields'
import { needsBrowser } from '@/ui/focus/pressAgain'

const controls = 'button, a[href], select, summary, [role="button"], [role="menuitem"], [role="option"], [role="tab"]'

/** Enter and Space belong to a control that has the focus: it acts on them when the key comes up. */
export function pressesFocusedControl(event: KeyboardEvent): boolean {
  const isPress = (event.key === 'Enter' || event.key === ' ') && !event.shiftKey && !hasModifier(event)
  return isPress && event.target instanceof Element && event.target.closest(controls) !== null
}

/** Whatever they are bound to, in a text a letter is written, and Ctrl+Z undoes. */
export function isKeptByText(event: KeyboardEvent): boolean {
  const isLetter = event.key.length === 1 && !hasModifier(event)
  return (isLetter || needsBrowser(event)) && fieldAt(event.target) !== null
}
