import { fieldAt } from './fields'

/**
 * On Linux the middle button pastes what is selected, wherever the caret is. Pressed on a tab or on a page in a list it
 * only means that, and must not write into the open page.
 */
export function pasteInFieldsOnly(): void {
  const drop = (event: MouseEvent): void => {
    if (event.button === 1 && !fieldAt(event.target)) event.preventDefault()
  }
  window.addEventListener('mouseup', drop, { capture: true })
}
