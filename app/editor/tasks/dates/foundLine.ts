import type { Range } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin, PluginKey, type EditorState, type Selection } from '@tiptap/pm/state'
import { Mapping } from '@tiptap/pm/transform'
import { TASK_NODE } from '@/shared/pageHtml'

/** The page as it was when somebody came to the line of the caret, and what changed since. */
interface Found {
  page: Node
  changes: Mapping
}

const foundKey = new PluginKey<Found>('foundLine')

/** Whether these words stood in the line when somebody came to it. */
export function isFound(state: EditorState, { from, to }: Range): boolean {
  const found = foundKey.getState(state)
  if (!found) return false
  const back = found.changes.invert()
  const [start, end] = [back.map(from), back.map(to, -1)]
  return start < end && found.page.textBetween(start, end, '\n') === state.doc.textBetween(from, to, '\n')
}

/**
 * All that stands behind the caret, if it was a task of its own: somebody typed words before it, or joined it with the
 * line above.
 */
export function foundTaskBehind(state: EditorState): Node | null {
  const found = foundKey.getState(state)
  return found ? taskBehind(state.selection, found) : null
}

function taskBehind({ $to }: Selection, { page, changes }: Found): Node | null {
  const { parent, parentOffset } = page.resolve(changes.invert().map($to.pos))
  const isTask = parentOffset === 0 && parent.type.name === TASK_NODE && parent.childCount > 0
  return isTask && parent.content.eq($to.parent.content.cut($to.parentOffset)) ? parent : null
}

/** Remembers it beside the page, also when the line is split or joined with another. */
export function rememberFoundLine(): Plugin {
  return new Plugin({
    key: foundKey,
    state: {
      init: (_, { doc }) => ({ page: doc, changes: new Mapping() }),
      apply({ doc, mapping, selection }, { page, changes }, { selection: { $from: $before } }) {
        const { $from } = selection
        const found = { page, changes: new Mapping([...changes.maps, ...mapping.maps]) }
        const isSameLine =
          mapping.map($before.start()) <= $from.end() && $from.start() <= mapping.map($before.end(), -1)
        // A tick or date is that of the whole line, unless somebody is writing before a line that stood there.
        const isSet = $from.parent.attrs.id === $before.parent.attrs.id && !$from.parent.sameMarkup($before.parent)
        const isKept = isSameLine && (!isSet || ($from.parentOffset > 0 && taskBehind(selection, found)))
        return isKept ? found : { page: doc, changes: new Mapping() }
      },
    },
  })
}
