import { Plugin, PluginKey } from '@tiptap/pm/state'
import { TASK_NODE } from '@/shared/pageHtml'

/**
 * Typing "[]" makes a task at once. Many people go on with a blank, as in markdown ("- [ ] Milk"); it is ignored, so
 * that the text does not begin with it.
 */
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
