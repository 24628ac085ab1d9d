import { playTick } from '@/ui/tick/playTick'
import { createElement } from '../createElement'

const template = createElement(
  '<button type="button" class="tick-box task-checkbox" role="checkbox" aria-label="Done" tabindex="-1"></button>',
)

/** The box of a task. Whether a press ticks it is for its owner to say. */
export class TaskCheckbox {
  readonly dom = template.cloneNode() as HTMLElement

  constructor(onPress: () => void, text: HTMLElement) {
    // By the element itself: what is typed there costs nothing, and is read when somebody listens.
    this.dom.ariaLabelledByElements = [text]
    // The selection of the text stays as it is.
    this.dom.addEventListener('mousedown', event => event.preventDefault())
    this.dom.addEventListener('click', onPress)
  }

  set checked(isChecked: boolean) {
    if (this.dom.ariaChecked === String(!isChecked)) void playTick(this.dom, isChecked)
    this.dom.ariaChecked = String(isChecked)
  }
}
