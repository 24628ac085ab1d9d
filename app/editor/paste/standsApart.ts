import type { Node } from '@tiptap/pm/model'
import { isList } from '@/shared/pageHtml'
import { isPicture } from '../embeds/image/insertPictures'

/** Headings, lists, quotes, pictures and lines of code stand apart from the words beside which they are pasted. */
export function standsApart(block: Node | null): boolean {
  if (!block) return false
  const { type, textContent } = block
  const isCode = type.spec.code === true && textContent.includes('\n')
  return isCode || isList(type) || isPicture(block) || ['heading', 'blockquote'].includes(type.name)
}
