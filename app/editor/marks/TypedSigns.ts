import { Extension } from '@tiptap/core'
import { Plugin, PluginKey, type EditorState } from '@tiptap/pm/state'
import type { Transform } from '@tiptap/pm/transform'
import { findFormulas, findMarked, markSigns } from '@/shared/pageHtml/patterns'

/** What the engine remembers after a rule such as "*a*" has changed the text, until the next change. */
interface AppliedRule {
  transform: Transform
  from: number
  text: string
}

/**
 * Takes back a mark or formula when the next letter shows that none was meant: "__dir/__" becomes bold, and text again at
 * the "f" of "__dir/__file".
 */
export const TypedSigns = Extension.create({
  name: 'typedSigns',

  addProseMirrorPlugins() {
    const { editor } = this
    return [
      new Plugin({
        key: new PluginKey('typedSigns'),
        props: {
          handleTextInput(view, _from, _to, typed) {
            const before = textBeforeRule(view.state)
            if (before === null || !endsSigned(before) || endsSigned(before, typed)) return false
            if (!editor.commands.undoInputRule()) return false
            view.dispatch(view.state.tr.insertText(typed).scrollIntoView())
            return true
          },
        },
      }),
    ]
  },
})

/** The text up to the caret, as it was typed. Null if the last change was made by no rule. */
function textBeforeRule(state: EditorState): string | null {
  for (const each of state.plugins) {
    const applied = 'isInputRules' in each.spec ? (each.getState(state) as AppliedRule | null) : null
    if (!applied) continue
    const $from = applied.transform.before.resolve(applied.from)
    return $from.parent.textBetween(0, $from.parentOffset, null, '\uFFFC') + applied.text
  }
  return null
}

/** Whether a mark or formula ends with the text, when this goes on with `next`. Behind a point, a word may follow. */
function endsSigned(text: string, next = ''): boolean {
  const line = text + next.replace('.', '.a')
  return [findFormulas(line), ...markSigns.map(sign => findMarked(line, sign))].some(found =>
    found.some(signed => signed.index + signed.text.length === text.length),
  )
}
