import { createElement } from '../createElement'

const template = createElement(`
  <button type="button" class="task-checkbox" role="checkbox" aria-label="Done" tabindex="-1">
    <svg viewBox="0 0 16 16" aria-hidden="true"><path d="m4.2 8.3 2.6 2.6 5-5.4" /></svg>
  </button>
`)

/** The box of a task. Whether a press ticks it is for its owner to say. */
export class TaskCheckbox {
  readonly dom = template.cloneNode(true) as HTMLElement

  constructor(onPress: () => void) {
    // The selection of the text stays as it is.
    this.dom.addEventListener('mousedown', event => event.preventDefault())
    this.dom.addEventListener('click', onPress)
  }

  set checked(isChecked: boolean) {
    this.dom.ariaChecked = String(isChecked)
  }
}
