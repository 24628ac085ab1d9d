import { Plugin, PluginKey } from '@tiptap/pm/state'
import { TASK_NODE } from '@/shared/pageHtml'

/** The task is there as soon as its "]" is typed, but the hand goes on to the blank that markdown wants. */
export function skipFirstBlank(): Plugin {
  return new Plugin({
    key: new PluginKey('skipFirstBlank'),
    props: {
      handleTextInput({ state }, _from, _to, text) {
        const { parent, parentOffset } = state.selection.$from
        return text === ' ' && parent.type.name === TASK_NODE && parentOffset === 0
      },
    },
  })
}
