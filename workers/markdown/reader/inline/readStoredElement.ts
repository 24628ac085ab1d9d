import type { Node } from '@tiptap/pm/model'
import { readPageHtml } from '@/shared/pageHtml'
import { pageSchema } from '@/shared/pageHtml/schema'
import { parseMarkup } from '../../parseMarkup'

/** Elements of a page that stand in a file as they are, because markdown had no form for them. */
export const storedElements = new Set(['inline-event', 'jira-issue', 'image-component'])

/** Only what the page's schema knows is taken from the tag. */
export function readStoredElement(openingTag: string, name: string): Node | null {
  const page = readPageHtml(`${openingTag}</${name}>`, pageSchema(), parseMarkup)
  const block = page.firstChild
  return block?.type.name === 'paragraph' ? block.firstChild : block
}
