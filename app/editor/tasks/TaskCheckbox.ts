import { playTick } from '@/ui/tick/playTick'
import { createElement } from '../createElement'

const template = createElement(
  '<button type="button" class="tick-box task-checkbox" role="checkbox" aria-label="Done" tabindex="-1"></button>',
)

/** The checkbox of a task. It shows whether the task is done and reports a press; the owner changes the task. */
export class TaskCheckbox {
  readonly dom = template.cloneNode() as HTMLElement

  constructor(onPress: () => void, text: HTMLElement) {
    // Names the box after the task for screen readers. A reference to the element stays right while the text is typed.
    this.dom.ariaLabelledByElements = [text]
    // Keeps the focus and the selection in the text.
    this.dom.addEventListener('mousedown', event => event.preventDefault())
    this.dom.addEventListener('click', onPress)
  }

  set checked(isChecked: boolean) {
    if (this.dom.ariaChecked === String(!isChecked)) void playTick(this.dom, isChecked)
    this.dom.ariaChecked = String(isChecked)
  }
}
