import { isEqual, uniq } from 'lodash-es'
import type { PageElement } from './elements'

/**
 * Whether the rows of these tables have as many cells, and the same ones are joined. Then they can be joined row by row,
 * and each value stays under its heading.
 */
export function haveSameColumns([table, ...others]: readonly PageElement[]): boolean {
  const rows = listRowForms(table!)
  return others.every(other => isEqual(listRowForms(other), rows))
}

function listRowForms({ children }: PageElement): string[] {
  const rows = children.flatMap(body => (typeof body === 'string' ? [] : body.children))
  return uniq(rows.map(row => (typeof row === 'string' ? '' : row.children.map(spansOf).join(' ')))).sort()
}

function spansOf(cell: PageElement | string): string {
  const read = (span: string) => (typeof cell === 'string' ? undefined : cell.attributes.get(span)) ?? '"1"'
  return `${read('colspan')}${read('rowspan')}`
}
