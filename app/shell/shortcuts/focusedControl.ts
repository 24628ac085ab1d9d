import { fieldAt, hasModifier } from '@/ui/focus/fields'

const controls = 'button, a[href], select, summary, [role="button"], [role="menuitem"], [role="option"], [role="tab"]'

/** Enter and Space belong to a control that has the focus: it acts on them when the key comes up. */
export function pressesFocusedControl(event: KeyboardEvent): boolean {
  const isPress = (event.key === 'Enter' || event.key === ' ') && !event.shiftKey && !hasModifier(event)
  return isPress && event.target instanceof Element && event.target.closest(controls) !== null
}

/** Whatever a letter is bound to, in a text it is written. */
export function writesText(event: KeyboardEvent): boolean {
  return event.key.length === 1 && !hasModifier(event) && fieldAt(event.target) !== null
}
