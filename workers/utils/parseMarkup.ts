import { parseHTML } from 'linkedom/worker'
import type { MarkupNode } from '@/shared/pageHtml'

const parseDocument = parseHTML as (html: string) => { document: { body: MarkupNode } }

/** Reads HTML in a worker, which has no DOM of its own. Nothing in it is loaded or run. */
export function parseMarkup(html: string): MarkupNode {
  return parseDocument(`<!DOCTYPE html><html><body>${html}</body></html>`).document.body
}
