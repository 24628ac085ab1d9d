import DOMPurify from 'dompurify'
import { tokenize } from 'linkifyjs'
import { isHttpAddress } from '@/shared/addresses'
import { escapeAttribute, escapeText } from '@/shared/pageHtml/escapeHtml'

const allowedTags = 'a b blockquote br code div em h1 h2 h3 h4 hr i li ol p pre s strong u ul'.split(' ')

/** Some calendars keep HTML in a description, others plain text, with addresses in angle brackets. */
function isHtml(description: string): boolean {
  return /<\/(?:a|b|i|u|p|div|span|li|html|h\d|pre)>|<br\s*\/?>/i.test(description)
}

/** A description as it may be shown: text, its form, and links to the web. Nothing in it loads anything. */
export function descriptionFragment(description: string): DocumentFragment {
  const html = isHtml(description) ? description.replace(/>(?=[^\S\n]*\n)\s+</g, '><') : withLinks(description.trim())
  const fragment = DOMPurify.sanitize(html, {
    ALLOWED_TAGS: allowedTags,
    ALLOWED_ATTR: ['href'],
    ALLOW_DATA_ATTR: false,
    ALLOW_ARIA_ATTR: false,
    ALLOWED_URI_REGEXP: /^https?:\/\//i,
    RETURN_DOM_FRAGMENT: true,
  })
  return fragment ?? new DocumentFragment()
}

function withLinks(text: string): string {
  const toLink = (address: string) => `<a href="${escapeAttribute(address)}">${escapeText(address)}</a>`
  return text
    .split(/([<>])/)
    .flatMap(piece => tokenize(piece).map(token => token.toString()))
    .map(token => (isHttpAddress(token) ? toLink(token) : escapeText(String(token))))
    .join('')
}

/** A description as plain text, for the field in which it is edited. */
export function descriptionText(description: string): string {
  if (!isHtml(description)) return description
  const fragment = descriptionFragment(description)
  for (const link of fragment.querySelectorAll('a[href]')) {
    const address = link.getAttribute('href')
    if (address !== link.textContent) link.append(` (${address})`)
  }
  return addText('', fragment).trim()
}

/** Blocks begin and end a line, as a browser shows them. */
function addText(text: string, node: Node): string {
  if (node.nodeType === Node.TEXT_NODE) return text + (node.textContent ?? '')
  if (node.nodeName === 'BR') return `${text}\n`
  const isBlock = /^(?:P|DIV|H\d|HR|LI|OL|UL|PRE|BLOCKQUOTE)$/.test(node.nodeName)
  const whole = [...node.childNodes].reduce(addText, isBlock ? endLine(text) : text)
  return isBlock ? endLine(whole) : whole
}

function endLine(text: string): string {
  return text.replace(/[^\n]$/, '$&\n')
}
