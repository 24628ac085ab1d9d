import type { Node } from '@tiptap/pm/model'
import { readPageHtml } from '@/shared/pageHtml'
import { pageSchema } from '@/shared/pageHtml/schema'
import { readMarkup } from '../../readMarkup'

/** Elements that files have in the same form as pages, because markdown has none for them. */
export const storedElements = new Set(['inline-event', 'jira-issue', 'image-component'])

/** Only what the page's schema knows is taken from the tag. */
export function readStoredElement(openingTag: string, name: string): Node | null {
  const page = readPageHtml(`${openingTag}</${name}>`, pageSchema(), readMarkup)
  const block = page.firstChild
  return block?.type.name === 'paragraph' ? block.firstChild : block
}
