import type { ResolvedPos } from '@tiptap/pm/model'
import { Plugin, PluginKey, type EditorState, type Transaction } from '@tiptap/pm/state'
import { TASK_NODE } from '@/shared/pageHtml'

const formerWordsKey = new PluginKey<readonly string[]>('formerWords')

const wordsOf = (text: string) => text.match(/[\p{L}\p{N}]+/gu) ?? []
const isTask = ({ parent }: ResolvedPos) => parent.type.name === TASK_NODE
const wordsAt = ($at: ResolvedPos) =>
  isTask($at) ? wordsOf($at.parent.textBetween(0, $at.parent.content.size, ' ', ' ')) : []

/**
 * Whether the phrase stood in the caret's task when somebody came to it or took a date there, and still does. Then it
 * stays text.
 */
export function isFormer(state: EditorState, phrase: string): boolean {
  const words = formerWordsKey.getState(state) ?? []
  return ` ${words.join(' ')} `.includes(` ${wordsOf(phrase).join(' ')} `)
}

/** From here on all the words of the task are former ones. */
export function keepWords(tr: Transaction): void {
  tr.setMeta(formerWordsKey, true)
}

/** Remembers them beside the page. What is deleted and typed again is new. */
export function rememberFormerWords(): Plugin {
  return new Plugin({
    key: formerWordsKey,
    state: {
      init: (_, { selection }): readonly string[] => wordsAt(selection.$from),
      apply(tr, words: readonly string[], before) {
        if (!tr.docChanged && !tr.selectionSet) return words
        const present = wordsAt(tr.selection.$from)
        if (tr.getMeta(formerWordsKey) || !isSameTask(tr, before.selection.$from)) return present
        const kept = new Set(present)
        return words.filter(word => kept.has(word))
      },
    },
  })
}

/** Also in the second half of a task that was split, but not in one that took its place or was joined with it. */
function isSameTask({ mapping, selection: { $from } }: Transaction, $before: ResolvedPos): boolean {
  const start = mapping.mapResult($before.start(), -1)
  if (!isTask($before) || start.deletedAcross) return false
  return start.pos <= $from.start() && $from.end() <= mapping.map($before.end())
}
