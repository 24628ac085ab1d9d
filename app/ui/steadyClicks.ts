/** Pixels that a hand may slip while it clicks. Whoever moves further drags, or has thought better of it. */
export const LONGEST_SLIP = 6

/** What is pressed as a whole: a click may begin and end on any two parts of it, and not beside it. */
const WHOLE = 'a, button, label, input:not(label *), [role="link"], [role="dialog"]'

/** Milliseconds between the presses of a double-click. */
const DOUBLE_CLICK = 500

let press: PointerEvent | null = null
let isRepeated = false

/**
 * A click belongs to what was pressed. If the hand slips off a button, the browser gives the click to what lies around
 * it: a row would open its page instead of ticking its box. Called once, before the window shows anything.
 */
export function steadyClicks(): void {
  window.addEventListener('pointerdown', rememberPress, { capture: true })
  // Later than everything that drops clicks, such as the second one of a double-click: that listens on the window.
  for (const kind of ['click', 'auxclick'] as const) document.addEventListener(kind, returnClick, { capture: true })
}

/** Whether it belongs to the second press of a double-click. If that slips by 3 px, the browser counts from one again. */
export function isOfSecondPress({ detail }: MouseEvent): boolean {
  return detail > 1 || (detail === 1 && isRepeated)
}

export function hasSlippedOnly(from: MouseEvent, to: MouseEvent): boolean {
  return Math.hypot(to.clientX - from.clientX, to.clientY - from.clientY) <= LONGEST_SLIP
}

function rememberPress(event: PointerEvent): void {
  const isSoon = press !== null && press.button === event.button && event.timeStamp - press.timeStamp < DOUBLE_CLICK
  // Without a slip, the browser's own count is right.
  const hasSlipped = press?.clientX !== event.clientX || press.clientY !== event.clientY
  isRepeated = isSoon && hasSlipped && hasSlippedOnly(press!, event)
  press = event
}

function returnClick(click: MouseEvent): void {
  // A key clicks too.
  if (!press || !click.isTrusted || click.detail === 0) return
  const pressed = press.target as HTMLElement
  const hit = click.target as Element
  // In a text that can be changed, a press that moves selects.
  if (pressed.isContentEditable || pressed === hit || !hit.contains(pressed)) return

  const isSlip = hasSlippedOnly(press, click)
  const endsOnPressed = pressed.closest(WHOLE)?.contains(hit) ?? true
  if (!isSlip && endsOnPressed) return
  click.preventDefault()
  click.stopImmediatePropagation()
  if (isSlip && !pressed.closest(':disabled')) pressed.dispatchEvent(new PointerEvent(click.type, click))
}
