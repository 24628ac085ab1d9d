/** The window has no title bar: it is taken by whatever is neither text nor a control. */
export function dragWindow(press: PointerEvent): void {
  const { target } = press
  if (press.button !== 0 || !(target instanceof HTMLElement) || !target.matches('main, footer')) return
  // The text keeps the focus.
  press.preventDefault()
  const grip = { x: press.screenX - screenX, y: press.screenY - screenY }
  const follow = (move: PointerEvent) => moveTo(move.screenX - grip.x, move.screenY - grip.y)

  target.setPointerCapture(press.pointerId)
  target.addEventListener('pointermove', follow)
  target.addEventListener('lostpointercapture', () => target.removeEventListener('pointermove', follow), { once: true })
}
