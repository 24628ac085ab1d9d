import { Extension } from '@tiptap/core'
import { Mark } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { causeOf } from '../causeOf'
import { isPasted } from './pasting'

/**
 * After a paste one goes on writing in the style in which one wrote before it. The engine would go on with bold or code that
 * ends what was pasted.
 */
export const StyleBeforePaste = Extension.create({
  name: 'styleBeforePaste',

  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey('styleBeforePaste'),
      appendTransaction([change], before, { selection, schema, storedMarks, tr }) {
        if (!change || !isPasted(causeOf(change)) || !selection.empty) return null
        const marks = selection.$from.marks()
        const { $from } = before.selection
        const former = $from.marks()
        // On a line that was pasted, one does not go on with the bold of the line above.
        const isSameLine = selection.$from.start() === $from.start()
        const style = before.storedMarks ?? (isSameLine ? former : marks.filter(mark => mark.isInSet(former)))
        // A link is no style: one writes on in it only within its words.
        const link = schema.marks.link!
        const own = link.isInSet(marks)?.addToSet(link.removeFromSet(style)) ?? link.removeFromSet(style)
        return Mark.sameSet(storedMarks ?? marks, own) ? null : tr.setStoredMarks(own)
      },
    }),
  ],
})
