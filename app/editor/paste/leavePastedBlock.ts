import type { NodeType } from '@tiptap/pm/model'
import { Plugin, PluginKey, type EditorState } from '@tiptap/pm/state'
import { causeOf } from '../causeOf'
import { goBelow } from '../embeds/insertBlocks'
import { comesBack } from './PastedBack'

/** Whoever has pasted code or a table writes on below it, in a line of its own. */
export function leavePastedBlock(type: NodeType): Plugin {
  /** How deep the caret stands in such a block; otherwise 0. */
  function depthIn({ selection: { $from } }: EditorState): number {
    let { depth } = $from
    while (depth > 0 && $from.node(depth).type !== type) depth--
    return depth
  }

  return new Plugin({
    key: new PluginKey('leavePastedBlock'),
    appendTransaction([change], before, state) {
      const cause = change && causeOf(change)
      const isPasted = cause?.getMeta('paste') === true && cause.getMeta(comesBack) !== true
      const depth = isPasted && !depthIn(before) ? depthIn(state) : 0
      if (!depth) return null
      const { tr } = state
      goBelow(tr, tr.selection.$from.after(depth))
      return tr
    },
  })
}
