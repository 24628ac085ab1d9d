import type { TypedName } from '../focus/TypedName'

const rowSelector = ':is(button, a[href], [role="menuitem"]):not(:disabled, [aria-disabled="true"])'

function rowsOf(panel: HTMLElement): HTMLElement[] {
  return [...panel.querySelectorAll<HTMLElement>(rowSelector)].filter(row => row.getClientRects().length > 0)
}

/** The row that an arrow, Home or End leads to, around the ends. */
export function nextRow(panel: HTMLElement, key: string): HTMLElement | undefined {
  const rows = rowsOf(panel)
  const current = rows.indexOf(document.activeElement as HTMLElement)
  if (key === 'ArrowDown') return rows[(current + 1) % rows.length]
  if (key === 'ArrowUp') return rows.at(current <= 0 ? -1 : current - 1)
  if (key === 'Home') return rows[0]
  if (key === 'End') return rows.at(-1)
  return undefined
}

export function rowByName(panel: HTMLElement, typed: TypedName): HTMLElement | undefined {
  const rows = rowsOf(panel)
  return typed.find(rows, rows.indexOf(document.activeElement as HTMLElement), row => row.textContent)
}

/** A menu takes the keys from the start; other content is entered with Tab, unless it has chosen its place by itself. */
export function focusContent(popover: HTMLElement): void {
  if (popover.contains(document.activeElement)) return
  const menu = popover.querySelector<HTMLElement>('[role="menu"]')
  ;(menu ?? popover).focus({ preventScroll: true })
}
