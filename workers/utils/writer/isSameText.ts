import type { Mark, Node } from '@tiptap/pm/model'
import { isAddressOf } from './writeLink'

/** Whether two lines are the same to a reader. An address in the text becomes a link by itself. */
export function isSameText(found: readonly Node[], meant: readonly Node[]): boolean {
  const description = describe(meant, false)
  return describe(found, false) === description || describe(found, true) === description
}

/** The same where blanks at the ends of a line do not count: in headings, list items and cells. */
export function isSameLine(found: readonly Node[], meant: readonly Node[]): boolean {
  const description = describe(meant, false).trim()
  return describe(found, false).trim() === description || describe(found, true).trim() === description
}

function describe(nodes: readonly Node[], ignoresOwnAddresses: boolean): string {
  let description = ''
  let lastMarks = ''
  for (const node of nodes) {
    const marks = node.marks
      .filter(mark => !ignoresOwnAddresses || !isOwnAddress(mark, node))
      .map(describeMark)
      .join()
    // Whether a blank is bold cannot be seen.
    const isSeen = !node.isText || node.text!.trim() !== ''
    const blanks = node.isText ? /^\s*/.exec(node.text!)![0] : ''
    description += blanks
    if (isSeen && marks !== lastMarks) description += `\u0000${marks}\u0000`
    if (isSeen) lastMarks = marks
    description += node.isText ? node.text!.slice(blanks.length) : `\u0001${JSON.stringify(node.mark([]).toJSON())}`
  }
  return description
}

function describeMark(mark: Mark): string {
  const { href, title, diffType } = mark.attrs
  return JSON.stringify([mark.type.name, href, title, diffType])
}

function isOwnAddress(mark: Mark, node: Node): boolean {
  if (mark.type.name !== 'link' || mark.attrs.title) return false
  return isAddressOf(node.text ?? '', String(mark.attrs.href))
}
