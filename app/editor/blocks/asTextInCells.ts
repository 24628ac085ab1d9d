import type { Node } from '@tiptap/core'
import { isInTable } from '@tiptap/pm/tables'

/**
 * Leaves typed signs as they are in a cell: "- 450 EUR" is no item there, "> 600" no quote and "# of rooms" no heading.
 * With any block but a line in it, the whole table would be HTML in its file.
 */
export function asTextInCells(block: Node): Node {
  return block.extend({
    addInputRules() {
      const rules = this.parent?.() ?? []
      for (const rule of rules) {
        const { handler } = rule
        rule.handler = props => (isInTable(props.state) ? null : handler(props))
      }
      return rules
    },
  })
}
