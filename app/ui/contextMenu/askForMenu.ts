/** For the keys that stand for a click with the right button: the menu opens where one would click. */
export function askForMenu(element: Element): void {
  const { left, bottom } = element.getBoundingClientRect()
  element.dispatchEvent(
    new MouseEvent('contextmenu', { clientX: left + 24, clientY: bottom, bubbles: true, cancelable: true }),
  )
}
