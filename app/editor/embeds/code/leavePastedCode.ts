import type { NodeType } from '@tiptap/pm/model'
import { Plugin, PluginKey, type EditorState } from '@tiptap/pm/state'
import { causeOf } from '../../causeOf'
import { comesBack } from '../../paste/PastedBack'
import { goBelow } from '../insertBlocks'

/** Whoever has pasted lines of code writes on below them, in a line of its own. */
export function leavePastedCode(type: NodeType): Plugin {
  const isInCode = ({ selection }: EditorState) => selection.$from.parent.type === type
  return new Plugin({
    key: new PluginKey('leavePastedCode'),
    appendTransaction([change], before, state) {
      const cause = change && causeOf(change)
      const isPasted = cause?.getMeta('paste') === true && cause.getMeta(comesBack) !== true
      if (!isPasted || isInCode(before) || !isInCode(state)) return null
      const { tr } = state
      goBelow(tr, tr.selection.$from.after())
      return tr
    },
  })
}
