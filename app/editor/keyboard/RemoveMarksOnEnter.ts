import { Extension } from '@tiptap/core'
import { leaveMarks } from './leaveMarks'

/** A new line begins without the formatting of the one before, such as bold. */
export const RemoveMarksOnEnter = Extension.create({
  name: 'remove-marks-on-enter',

  addKeyboardShortcuts() {
    return {
      Enter: () => {
        leaveMarks(this.editor)
        return false
      },
    }
  },
})
