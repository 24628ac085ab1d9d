import { Extension } from '@tiptap/core'
import { GapCursor } from '@tiptap/pm/gapcursor'
import type { ResolvedPos } from '@tiptap/pm/model'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    gapCursorFocus: {
      focusWithGapcursor: () => ReturnType
    }
  }
}

/** The engine knows where such a caret can stand, but its types keep that to itself. */
const { valid } = GapCursor as unknown as { valid: (position: ResolvedPos) => boolean }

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
