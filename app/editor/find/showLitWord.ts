import type { EditorView } from '@tiptap/pm/view'
import { showPlace } from '../showPlace'

/** Shows the word to which a search has led. Of several in its line, it is the first one. */
export function showLitWord({ dom }: EditorView): void {
  const word = dom.querySelector('.search-result-selected')
  if (!word) return
  showPlace(word)
  // In a table or code it can stand too far to the right.
  word.scrollIntoView({ block: 'nearest' })
}
