import type { Attrs } from '@tiptap/pm/model'
import { formatDateLabel, formatLastingDateLabel, parseStoredDate } from '@/shared/dates'
import { useAppSettingsStore } from '@/store'
import { InterfaceCalendar } from '@/ui/icons'
import { createElement } from '../createElement'
import { iconElement } from '../iconElement'

/**
 * The blank before the button belongs to this element, so that a date that wraps to the next line starts without an
 * indent.
 */
const template = createElement('<span class="task-date">&#32;<button type="button" tabindex="-1"></button></span>')
const calendarSign = iconElement(InterfaceCalendar, 14)

/** The button behind a task: its date, or a calendar if it has none. */
export function createTaskDate(task: Attrs, onPress: (button: HTMLElement) => void): HTMLElement {
  const element = template.cloneNode(true) as HTMLElement
  const button = element.firstElementChild as HTMLButtonElement
  // A hand that slips would select the next line.
  button.addEventListener('mousedown', event => event.preventDefault())
  button.addEventListener('click', () => onPress(button))
  showTaskDate(element, task)
  return element
}

export function showTaskDate(element: Element, task: Attrs): void {
  const dates = datesOf(task)
  const label = dates.start ? formatDateLabel(dates, new Date(), useAppSettingsStore().dateTimeOptions) : ''
  const button = element.firstElementChild!
  element.classList.toggle('has-date', label !== '')
  button.replaceChildren(label || calendarSign.cloneNode(true))
  button.ariaLabel = label ? `Date: ${label}` : 'Set a date'
  button.setAttribute(
    'title',
    `${label ? 'Change the date' : 'Set a date'} (${window.config?.os === 'mac' ? '⌘' : 'Ctrl+'}D)`,
  )
}

/** What readers elsewhere see behind the words of a task. */
export function copiedDateOf(task: Attrs): string {
  const dates = datesOf(task)
  return dates.start ? ` ${formatLastingDateLabel(dates, useAppSettingsStore().dateTimeOptions)}` : ''
}

function datesOf({ start, end, rrule }: Attrs) {
  return { start: parseStoredDate(start as string), end: parseStoredDate(end as string), rrule: rrule as string }
}
