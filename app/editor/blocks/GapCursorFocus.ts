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

/** Whether a caret may stand between two blocks here. The engine has this function, but it is missing in its types. */
const { valid } = GapCursor as unknown as { valid: (position: ResolvedPos) => boolean }

/** A caret between two blocks, such as two images. If there is text beside the place, the caret goes there. */
export function caretBetweenBlocks(position: ResolvedPos, direction: -1 | 1): Selection {
  if (valid(position)) return new GapCursor(position)
  const neighbour = direction > 0 ? position.nodeAfter : position.nodeBefore
  return Selection.near(position, neighbour?.isAtom ? -direction : direction)
}

/** Shows the caret if the editor gets the focus at a place between two blocks. */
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
