import { parseHTML } from 'linkedom/worker'
import type { MarkupNode } from '@/shared/pageHtml'

interface SelectorTarget {
  localName: string
  matches: (this: SelectorTarget, selector: string) => boolean
}

const { document, HTMLElement } = parseHTML('<!DOCTYPE html><html><body></body></html>') as {
  document: { createElement(name: string): MarkupNode & { innerHTML: string } }
  HTMLElement: { prototype: SelectorTarget }
}

// The page's schema asks every element whether it matches one of dozens of selectors, nearly all of which begin with
// the name of another element. Reading the selector each time would take longer than all the rest.
const { prototype } = HTMLElement
const matchesSelector = prototype.matches
prototype.matches = function (selector) {
  const name = /^[a-z][a-z0-9-]*/.exec(selector)?.[0]
  if (name === selector) return this.localName === name
  if (name && name !== this.localName && !selector.includes(' ')) return false
  return matchesSelector.call(this, selector)
}

/** `innerHTML` hands all blocks to one call, and the stack has no room for a hundred thousand. */
const longestInnerHtml = 300_000

/** Reads HTML in a worker, which has no DOM of its own. Nothing in it is loaded or run. */
export function parseMarkup(html: string): MarkupNode {
  if (html.length > longestInnerHtml)
    return (parseHTML(`<html><body>${html}</body></html>`) as { document: { body: MarkupNode } }).document.body
  const body = document.createElement('body')
  body.innerHTML = html
  return body
}
