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

/** Reads HTML in a worker, which has no DOM of its own. Nothing in it is loaded or run. */
export function parseMarkup(html: string): MarkupNode {
  const body = document.createElement('body')
  body.innerHTML = html
  return body
}
