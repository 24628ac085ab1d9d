import type { Editor } from '@tiptap/core'
import { findWordsInLine } from './findWordsInLine'
import { showLitWord } from './showLitWord'

/** Opens a page at the words by which a search has found it. False if they are not in its text. */
export function showFoundWords({ commands, state, view }: Editor, terms: readonly string[]): boolean {
  const words = findWordsInLine(state.doc, terms)
  if (words.length === 0) return false
  commands.showFound(words)
  showLitWord(view)
  return true
}
