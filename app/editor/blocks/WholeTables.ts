import { Extension, type Editor } from '@tiptap/core'
import type { Node, ResolvedPos } from '@tiptap/pm/model'
import { Plugin, PluginKey, Selection, SelectionRange, TextSelection, type SelectionBookmark } from '@tiptap/pm/state'
import { cellAround, CellSelection, inSameTable, isInTable } from '@tiptap/pm/tables'
import type { Mappable } from '@tiptap/pm/transform'
import type { EditorView } from '@tiptap/pm/view'

/**
 * A selection that begins in a text and reaches a table holds it whole. One that begins in a cell stays in its text, or
 * becomes one of whole cells.
 */
export const WholeTables = Extension.create({
  name: 'wholeTables',
  addKeyboardShortcuts() {
    return { ArrowLeft: () => leaveWords(this.editor, 'from'), ArrowRight: () => leaveWords(this.editor, 'to') }
  },
  addProseMirrorPlugins: () => [
    new Plugin({ key: new PluginKey('wholeTables'), props: { createSelectionBetween: select } }),
  ],
})

/** From selected words the caret goes to their edge, as everywhere. The engine would go on into the next cell. */
function leaveWords({ commands, state }: Editor, edge: 'from' | 'to'): boolean {
  const { selection } = state
  const hasWords = selection instanceof TextSelection && !selection.empty && isInTable(state)
  return hasWords && commands.setTextSelection(selection[edge])
}

function select(view: EditorView, $anchor: ResolvedPos, $head: ResolvedPos): Selection | null {
  if ($anchor.pos === $head.pos) return null
  const $cell = cellAround($anchor)
  if ($cell) return selectInTable(view, $anchor, $head, $cell)

  const depth = depthOfTable($anchor, $head)
  if (!depth) return null
  const { selection } = view.state
  const isHeld = selection instanceof TableSpan && selection.anchor === $anchor.pos && selection.holds($head)
  if (!isHeld) return TableSpan.between($anchor, $head)
  if (selection.head === $head.pos || isPressed(view)) return selection
  // A key that leads back into the table gives it up.
  const isAbove = $head.pos > $anchor.pos
  const edge = isAbove ? $head.before(depth) : $head.after(depth)
  return TextSelection.between($anchor, $anchor.doc.resolve(edge), isAbove ? -1 : 1)
}

function selectInTable(
  view: EditorView,
  $anchor: ResolvedPos,
  $head: ResolvedPos,
  $cell: ResolvedPos,
): Selection | null {
  const [start, end] = [$cell.pos, $cell.pos + $cell.nodeAfter!.nodeSize]
  if ($head.pos > start && $head.pos < end) return null
  const $other = cellAround($head)
  // A key that reaches the next row, in reading order, would select all cells between.
  if ($other && inSameTable($cell, $other) && isPressed(view)) return new CellSelection($cell, $other)
  const { selection } = view.state
  if (selection instanceof CellSelection) return selection
  const isBehind = $head.pos > start
  return TextSelection.between($anchor, $anchor.doc.resolve(isBehind ? end - 1 : start + 1), isBehind ? -1 : 1)
}

/** While the pointer selects, it may move within the table. */
function isPressed(view: EditorView): boolean {
  return Boolean((view as unknown as { input: { mouseDown: unknown } }).input.mouseDown)
}

/** How deep the outermost table lies that has only the end of the selection in it. 0 if there is none. */
function depthOfTable($anchor: ResolvedPos, $head: ResolvedPos): number {
  for (let depth = $head.sharedDepth($anchor.pos) + 1; depth <= $head.depth; depth++) {
    if ($head.node(depth).type.spec.tableRole === 'table') return depth
  }
  return 0
}

/**
 * From a text to the far edge of a table, and with the table itself. Of a selection that ends in the last cell the engine
 * would leave an empty table, and put the next letter into it.
 */
class TableSpan extends Selection {
  static between($anchor: ResolvedPos, $head: ResolvedPos): Selection {
    const depth = depthOfTable($anchor, $head)
    if (!depth) return TextSelection.between($anchor, $head)
    const { doc } = $anchor
    const isAbove = $head.pos > $anchor.pos
    const $edge = doc.resolve(isAbove ? $head.after(depth) : $head.before(depth))
    const inside = doc.resolve(isAbove ? $head.end(depth) : $head.start(depth))
    const $last = Selection.findFrom(inside, isAbove ? -1 : 1, true)?.$head
    const begin = $head.sharedDepth($anchor.pos) + 1
    const range = isAbove
      ? new SelectionRange($anchor, $edge)
      : new SelectionRange($edge, placeBeforeBlocks($anchor, begin))
    return new TableSpan($anchor, $last ?? $head, [range])
  }

  holds({ pos }: ResolvedPos): boolean {
    return pos > this.from && pos < this.to
  }

  eq(other: Selection): boolean {
    return other instanceof TableSpan && other.anchor === this.anchor && other.head === this.head
  }

  map(doc: Node, mapping: Mappable): Selection {
    return this.getBookmark().map(mapping).resolve(doc)
  }

  override getBookmark(): SelectionBookmark {
    return bookmark(this.anchor, this.head)
  }

  toJSON(): unknown {
    return { type: 'text', anchor: this.anchor, head: this.head }
  }
}

/**
 * The place before all blocks that begin here, down to the given depth. A list or heading below the table stays one when
 * the table is replaced.
 */
export function placeBeforeBlocks($position: ResolvedPos, depth: number): ResolvedPos {
  const isAtStart = $position.pos - $position.start(depth) === $position.depth - depth
  return isAtStart ? $position.doc.resolve($position.before(depth)) : $position
}

function bookmark(anchor: number, head: number): SelectionBookmark {
  return {
    map: mapping => bookmark(mapping.map(anchor), mapping.map(head)),
    resolve: doc => TableSpan.between(doc.resolve(anchor), doc.resolve(head)),
  }
}
