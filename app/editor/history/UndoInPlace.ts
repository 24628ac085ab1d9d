import { Extension } from '@tiptap/core'
import { isHistoryTransaction } from '@tiptap/pm/history'
import { Plugin } from '@tiptap/pm/state'
import { AttrStep } from '@tiptap/pm/transform'

/**
 * Undo and redo lead to the caret. A tick, a date or the width of a picture is changed by a click, wherever the caret is:
 * there the page stays as it is.
 */
export const UndoInPlace = Extension.create({
  name: 'undoInPlace',

  addProseMirrorPlugins: () => [
    new Plugin<boolean>({
      state: {
        init: () => false,
        apply: change => isHistoryTransaction(change) && change.steps.every(step => step instanceof AttrStep),
      },
      props: {
        handleScrollToSelection({ state }) {
          return this.getState(state)!
        },
      },
    }),
  ],
})
