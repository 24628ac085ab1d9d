import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import type { NodeView, ViewMutationRecord } from '@tiptap/pm/view'
import type { AppEventBus } from '@/bus/AppEventBus'
import { formatDateLabel, parseStoredDate } from '@/shared/dates'
import { useAppSettingsStore } from '@/store'
import { InterfaceArrowsReload2Alternate, InterfaceCalendar } from '@/ui/icons'
import { createElement } from '../createElement'
import { iconElement } from '../iconElement'
import { scrollIntoMiddle } from '../scrollIntoMiddle'
import type { TaskActions } from './createTaskActions'
import { TaskCheckbox } from './TaskCheckbox'

/** The date follows the last word as if it were one itself: where there is no room, it goes to the next line. */
const template = createElement(`
  <div class="task-item-content">
    <span class="task-check" contenteditable="false"></span>
    <span class="task-text"></span>
    <span class="task-date" contenteditable="false"><button type="button" tabindex="-1"></button></span>
  </div>
`)
const repeatingSign = iconElement(InterfaceArrowsReload2Alternate, 14)
const calendarSign = iconElement(InterfaceCalendar, 14)

const SCROLL_DURATION = 100

/**
 * A task: its box, or the sign of a repeating one, then its text and its date. All plain elements, since a page can
 * hold hundreds of them.
 */
export class TaskItemComponent implements NodeView {
  readonly dom = template.cloneNode(true) as HTMLElement
  readonly contentDOM: HTMLElement
  private readonly check: HTMLElement
  private readonly dateArea: HTMLElement
  private readonly dateButton: HTMLElement
  private readonly checkbox: TaskCheckbox
  private stopListening = () => {}

  constructor(
    public node: Node,
    readonly editor: Editor,
    readonly getPos: () => number | undefined,
    actions: TaskActions,
    private readonly events: AppEventBus,
    private readonly onDestroy: () => void,
  ) {
    const [check, text, date] = this.dom.children as unknown as [HTMLElement, HTMLElement, HTMLElement]
    this.check = check
    this.contentDOM = text
    this.dateArea = date
    this.dateButton = date.firstElementChild as HTMLElement
    this.checkbox = new TaskCheckbox(() => actions.toggle(this))
    this.dateButton.addEventListener('click', () => actions.showDates(this, this.dateButton))
    this.show(null)
  }

  update(node: Node): boolean {
    if (node.type !== this.node.type) return false
    const previous = this.node
    this.node = node
    this.show(previous)
    return true
  }

  /** Touches only what the change concerns: most changes are typed letters. */
  private show(previous: Node | null): void {
    const { attrs } = this.node
    const isNew = (...names: string[]) => names.some(name => previous?.attrs[name] !== attrs[name])
    if (!previous || isNew('id')) this.showIdentity()
    if (!previous || isNew('completed')) this.showCompletion()
    if (!previous || isNew('start', 'end', 'rrule')) this.showDate()
    this.dateArea.classList.toggle('hidden', !hasContent(this.node))
  }

  /** A page can be open twice: the elements' ids name the task, but nothing may be looked up by them. */
  private showIdentity(): void {
    const id = String(this.node.attrs.id ?? '')
    this.dom.id = id
    this.contentDOM.id = id
    this.stopListening()
    this.stopListening = this.events.on(`focus-task:${id}`, () => {
      scrollIntoMiddle(this.contentDOM, SCROLL_DURATION, () => this.editor.commands.focusEnd(id))
    })
  }

  private showCompletion(): void {
    const isCompleted = this.node.attrs.completed === true
    this.checkbox.checked = isCompleted
    this.dom.classList.toggle('completed', isCompleted)
  }

  showDate(): void {
    const { start, end, rrule } = this.node.attrs as Record<'start' | 'end' | 'rrule', string | null>
    const dates = { start: parseStoredDate(start), end: parseStoredDate(end), rrule }
    const label = dates.start ? formatDateLabel(dates, new Date(), useAppSettingsStore().dateTimeOptions) : ''
    this.check.replaceChildren(rrule ? repeatingSign.cloneNode(true) : this.checkbox.dom)
    this.dateArea.classList.toggle('has-date', label !== '')
    this.dateButton.replaceChildren(label || calendarSign.cloneNode(true))
    this.dateButton.ariaLabel = label ? `Date: ${label}` : 'Set a date'
  }

  /** The box and the date take care of themselves. */
  stopEvent({ target }: Event): boolean {
    return target instanceof Element && (this.check.contains(target) || this.dateButton.contains(target))
  }

  ignoreMutation({ type, target }: ViewMutationRecord): boolean {
    return type !== 'selection' && !this.contentDOM.contains(target)
  }

  destroy(): void {
    this.stopListening()
    this.onDestroy()
  }
}

function hasContent(node: Node): boolean {
  return node.children.some(({ isText, text }) => !isText || text!.trim() !== '')
}
