import { Extension } from '@tiptap/core'
import { GapCursor } from '@tiptap/pm/gapcursor'
import type { ResolvedPos } from '@tiptap/pm/model'
import { Selection } from '@tiptap/pm/state'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    gapCursorFocus: {
      focusWithGapcursor: () => ReturnType
    }
  }
}

/** The engine knows where such a caret can stand, but its types keep that to itself. */
const { valid } = GapCursor as unknown as { valid: (position: ResolvedPos) => boolean }

/** The caret in the nearest text in that direction, or right there where no text touches the place. */
export function caretBetweenBlocks(position: ResolvedPos, direction: -1 | 1): Selection {
  if (valid(position)) return new GapCursor(position)
  const neighbour = direction > 0 ? position.nodeAfter : position.nodeBefore
  return Selection.near(position, neighbour?.isAtom ? -direction : direction)
}

/** A focus that lands between two blocks shows its caret there. */
export const GapCursorFocus = Extension.create({
  name: 'gapCursorFocus',

  onFocus() {
    this.editor.commands.focusWithGapcursor()
  },

  addCommands: () => ({
    focusWithGapcursor:
      () =>
      ({ tr, dispatch }) => {
        const { selection } = tr
        const isBetweenBlocks = selection.empty && !(selection instanceof GapCursor) && valid(selection.$from)
        if (isBetweenBlocks && dispatch) tr.setSelection(new GapCursor(selection.$from))
        return isBetweenBlocks
      },
  }),
})
