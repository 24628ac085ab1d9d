/**
 * A press that closes a layer does nothing else. By the time of its click or its menu the layer is gone, and both
 * would reach whatever lies beneath.
 */
export function swallowPress(press: MouseEvent): void {
  press.preventDefault()
  press.stopImmediatePropagation()

  const stop = (event: Event): void => {
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  const end = (): void => {
    for (const kind of ['click', 'auxclick', 'contextmenu']) window.removeEventListener(kind, stop, { capture: true })
  }
  for (const kind of ['click', 'auxclick', 'contextmenu']) window.addEventListener(kind, stop, { capture: true })
  window.addEventListener('mouseup', () => setTimeout(end), { capture: true, once: true })
}
