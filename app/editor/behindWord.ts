import type { Node } from '@tiptap/pm/model'
import { endsInWord } from '@/shared/pageHtml/patterns'

/** Moves a place in a word behind it. In a page that changed meanwhile, a caret that was kept could tear one. */
export function behindWord(doc: Node, position: number): number {
  if (position > doc.content.size) return position
  const { parent, parentOffset } = doc.resolve(position)
  const text = parent.isTextblock ? parent.textBetween(0, parent.content.size, null, '\uFFFC') : ''
  let at = parentOffset
  if (endsInWord(text.slice(0, at))) while (at < text.length && endsInWord(text.slice(at - 1, at + 1))) at++
  return position + at - parentOffset
}
