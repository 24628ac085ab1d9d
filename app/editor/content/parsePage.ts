import type { Node, Schema } from '@tiptap/pm/model'
import { readPageHtml } from '@/shared/pageHtml'
import { withoutTokens } from '@/shared/pageHtml/withoutTokens'
import type { PageHtml } from '@/shared/records'

const EMPTY_PAGE = '<p></p>'

/**
 * Parses stored HTML into a document for the editor. The HTML is read in a separate, inert document, so its images are
 * not loaded and its scripts do not run. Pages of earlier versions may hold access tokens, which nobody is to copy.
 */
export function parsePage(html: PageHtml, schema: Schema): Node {
  return readPageHtml(
    withoutTokens(html) || EMPTY_PAGE,
    schema,
    text => new DOMParser().parseFromString(text, 'text/html').body,
  )
}
