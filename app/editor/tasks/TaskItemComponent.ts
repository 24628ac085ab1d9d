import type { Node } from '@tiptap/pm/model'
import type { NodeView, ViewMutationRecord } from '@tiptap/pm/view'
import type { AppEventBus } from '@/bus/AppEventBus'
import { InterfaceArrowsReload2Alternate } from '@/ui/icons'
import { createElement } from '../createElement'
import { iconElement } from '../iconElement'
import { TaskCheckbox } from './TaskCheckbox'
import { showTaskDate } from './taskDate'

const template = createElement(`
  <div class="task-item-content"><span class="task-check" contenteditable="false"></span><div class="task-text"></div></div>
`)
const repeatingSign = iconElement(InterfaceArrowsReload2Alternate, 14)

export interface TaskSurroundings {
  events: AppEventBus
  toggle(taskId: string): void
  showDates(taskId: string, anchor: HTMLElement): void
  onDestroy(view: TaskItemComponent): void
}

/**
 * Draws a task: its checkbox, or the sign of a repeating task, and its text. It uses plain elements instead of Vue
 * components, since a page can hold hundreds of tasks.
 */
export class TaskItemComponent implements NodeView {
  readonly dom = template.cloneNode(true) as HTMLElement
  readonly contentDOM = this.dom.lastElementChild as HTMLElement
  private readonly check = this.dom.firstElementChild as HTMLElement
  private readonly checkbox: TaskCheckbox
  private stopListening = () => {}

  constructor(
    private node: Node,
    private readonly surroundings: TaskSurroundings,
  ) {
    this.checkbox = new TaskCheckbox(() => surroundings.toggle(this.id), this.contentDOM)
    this.show(null)
  }

  private get id(): string {
    return String(this.node.attrs.id ?? '')
  }

  update(node: Node): boolean {
    if (node.type !== this.node.type) return false
    const previous = this.node
    this.node = node
    if (node.attrs !== previous.attrs) this.show(previous)
    return true
  }

  private show(previous: Node | null): void {
    const { id, completed, rrule } = this.node.attrs
    if (!previous || previous.attrs.id !== id) this.showIdentity()
    this.checkbox.checked = completed === true
    this.dom.classList.toggle('completed', completed === true)
    this.check.replaceChildren(rrule ? repeatingSign.cloneNode(true) : this.checkbox.dom)
    this.showDate()
  }

  /** Two tabs can show the same page, so an id may occur twice in the window. Never look up an element by it. */
  private showIdentity(): void {
    const { id, surroundings } = this
    this.dom.id = id
    this.contentDOM.id = id
    this.stopListening()
    this.stopListening = surroundings.events.on(`task-mobile-dropdown-${id}`, () => {
      surroundings.showDates(id, this.contentDOM)
    })
  }

  /** Updates the date, if there is one. `showTaskDates` adds and removes its element. */
  showDate(): void {
    const date = this.contentDOM.querySelector(':scope > .task-date')
    if (date) showTaskDate(date, this.node.attrs)
  }

  stopEvent({ target }: Event): boolean {
    return target instanceof Element && this.check.contains(target)
  }

  ignoreMutation({ type, target }: ViewMutationRecord): boolean {
    return type !== 'selection' && !this.contentDOM.contains(target)
  }

  destroy(): void {
    this.stopListening()
    this.surroundings.onDestroy(this)
  }
}
