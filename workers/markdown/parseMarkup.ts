import { parseHTML } from 'linkedom/worker'
import type { MarkupNode } from '@/shared/pageHtml'

const { document } = parseHTML('<!DOCTYPE html><html><body></body></html>') as {
  document: { createElement(name: string): MarkupNode & { innerHTML: string } }
}

/** `innerHTML` hands all blocks to one call, and the stack has no room for a hundred thousand. */
const longestInnerHtml = 300_000

/** Reads HTML into a whole DOM, whose elements can be replaced. For all else `readMarkup` is many times faster. */
export function parseMarkup(html: string): MarkupNode {
  if (html.length > longestInnerHtml)
    return (parseHTML(`<html><body>${html}</body></html>`) as { document: { body: MarkupNode } }).document.body
  const body = document.createElement('body')
  body.innerHTML = html
  return body
}
