import { Extension } from '@tiptap/core'
import { Plugin, PluginKey, Selection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { clamp } from 'lodash-es'
import { hasModifier } from '@/ui/focus/fields'
import { scrollByKey } from '@/ui/focus/scrollByKey'
import { readCaret } from '../readCaret'
import { scrollerOf, showCaret } from '../showPlace'

/** Pixels at the edge of what is seen, where a line may be cut off. */
const EDGE = 30

/**
 * Keys go on from what is seen. Page Up and Page Down turn a page, and the caret keeps its height in the window. The
 * arrows up and down take a caret that was scrolled out of sight along. The browser would go on from where it was, and
 * throw back whoever has read on by the wheel. The keys that stay in a line lead back to it, as a letter does.
 */
export const KeysInSight = Extension.create({
  name: 'keysInSight',
  // At the start of the page, the arrow up would lead into the title.
  priority: 1_000_000_001,

  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey('keysInSight'),
      props: {
        handleKeyDown(view, event) {
          // Where the caret is at that end already, the browser would not scroll.
          if (leadsToEnd(event)) setTimeout(() => showMovedCaret(view))
          if (event.shiftKey || hasModifier(event)) return false
          if (/^Page(?:Up|Down)$/.test(event.key)) return turnPage(view, event)
          return /^Arrow(?:Up|Down)$/.test(event.key) && !isInSight(view) && goOnInSight(view, event)
        },
      },
    }),
  ],
})

function showMovedCaret(view: EditorView): void {
  readCaret(view)
  showCaret(view)
}

/** On a Mac, the arrows with Cmd do so. */
function leadsToEnd({ key, metaKey }: KeyboardEvent): boolean {
  return /^(?:Home|End)$/.test(key) || (metaKey && key.startsWith('Arrow'))
}

function turnPage(view: EditorView, event: KeyboardEvent): true {
  const { x, y } = caretPointOf(view)
  const isTurned = scrollByKey(event, scrollerOf(view.dom))
  const end = event.key === 'PageDown' ? Infinity : -Infinity
  moveNear(view, x, isTurned ? y : end)
  return true
}

/** The arrow itself then goes on from there. Where a picture fills the window, no line is seen, and the page moves. */
function goOnInSight(view: EditorView, event: KeyboardEvent): boolean {
  const { x, y } = caretPointOf(view)
  moveNear(view, x, y)
  return !isInSight(view) && scrollByKey(event, scrollerOf(view.dom))
}

function caretPointOf(view: EditorView) {
  const { left, top, bottom } = view.coordsAtPos(view.state.selection.head)
  return { x: left, y: (top + bottom) / 2 }
}

export function isInSight(view: EditorView): boolean {
  const { from, to } = view.state.selection
  const { top, bottom } = scrollerOf(view.dom).getBoundingClientRect()
  return view.coordsAtPos(from).top < bottom && view.coordsAtPos(to).bottom > top
}

/** Puts the caret into the line at this place of the window, or into the nearest one that is seen. */
function moveNear(view: EditorView, x: number, y: number): void {
  const { doc } = view.state
  const seen = scrollerOf(view.dom).getBoundingClientRect()
  const text = view.dom.getBoundingClientRect()
  const top = clamp(clamp(y, seen.top + EDGE, seen.bottom - EDGE), text.top + 1, text.bottom - 1)
  const find = (left: number) => view.posAtCoords({ left: clamp(left, text.left + 1, text.right - 1), top })?.pos
  let place = find(x)
  if (place === undefined) return
  const $found = doc.resolve(place)
  // Left of its lines, code answers with its first one.
  if ($found.parent.type.spec.code) place = find(Math.max(x, view.coordsAtPos($found.start()).left + 1)) ?? place
  // Never to a picture, which the next key could delete, but to the line above or below it.
  for (const direction of [-1, 1]) {
    const line = Selection.findFrom(doc.resolve(place), direction, true)
    if (line) view.dispatch(view.state.tr.setSelection(line))
    if (isInSight(view)) return
  }
}
