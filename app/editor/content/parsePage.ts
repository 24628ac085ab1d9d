import type { Node, Schema } from '@tiptap/pm/model'
import { readPageHtml } from '@/shared/pageHtml'
import type { PageHtml } from '@/shared/records'

const EMPTY_PAGE = '<p></p>'

/** Nothing in the text is loaded or run: it never becomes part of the window's own page. */
export function parsePage(html: PageHtml, schema: Schema): Node {
  return readPageHtml(html || EMPTY_PAGE, schema, text => new DOMParser().parseFromString(text, 'text/html').body)
}
