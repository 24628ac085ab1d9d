import { escapeAttribute, escapeText } from './escapeHtml'
import { videoWatchAddress } from './patterns/videos'
import { readAttributes, readWords, type NameOf } from './plainWords'

export interface OrdinaryHtmlOptions {
  nameOf?: NameOf
  /** Answers the address of a page, or of the bytes of an image, for people outside the vault. */
  addressOf?: (element: string, id: string) => string | undefined
  /** Adds the stored form to each element, so that a page gets it back when the HTML is pasted there. */
  keepsStored?: boolean
}

/** The attribute that holds the stored form. */
export const storedForm = 'data-velnor'

/** The attribute that names the vault of a copied image. */
export const ownVault = 'data-vault'

const ownElements =
  /<(inline-document-link|vue-document|inline-event|inline-katex-component|block-katex-component|mermaid-component|github-link|jira-link|linear-link|jira-issue|image-component)(?:\s[^<>]*)?>(?:<\/\1>)?/g
const video = /<div data-youtube-video="">(<iframe[^<>]*>)<\/iframe><\/div>/g

/**
 * Stored HTML for those who know nothing of velnor: its own elements become links, text and pictures. Mail programs and
 * word processors read it when something is copied, and published pages have their mentions of issues from here.
 */
export function toOrdinaryHtml(html: string, options: OrdinaryHtmlOptions = {}): string {
  const keep = (stored: string) => (options.keepsStored ? ` ${storedForm}="${escapeAttribute(stored)}"` : '')
  return html
    .replace(ownElements, (stored, name: string) => writeOrdinary(name, stored, keep(stored), options))
    .replace(video, (stored, frame: string) => {
      const address = videoWatchAddress(readAttributes(frame).src ?? '')
      return `<p${keep(stored)}>${writeLink(address, address)}</p>`
    })
}

function writeOrdinary(name: string, stored: string, kept: string, { nameOf, addressOf }: OrdinaryHtmlOptions): string {
  const attributes = readAttributes(stored)
  const address = attributes.url ?? (attributes.id && addressOf?.(name, attributes.id))
  const words = readWords(stored, nameOf)
    .map(({ text }) => text)
    .join('')
    .trim()

  switch (name) {
    case 'image-component': {
      const { alt = '', title, width } = attributes
      const src = address ?? attributes.src
      if (!src) return `<p${kept}>${escapeText(words || 'Image')}</p>`
      const given = Object.entries({ src, alt, title, width })
      const written = given.map(([key, value]) => (value === undefined ? '' : ` ${key}="${escapeAttribute(value)}"`))
      return `<img${kept}${written.join('')}>`
    }
    case 'mermaid-component':
      return `<pre${kept}><code class="language-mermaid">${escapeText(words).replaceAll('&#10;', '\n')}</code></pre>`
    case 'block-katex-component':
    case 'jira-issue':
      return `<p${kept}>${writeLink(words, address)}</p>`
    default:
      return address ? writeLink(words, address, kept) : `<span${kept}>${escapeText(words)}</span>`
  }
}

function writeLink(text: string, address: string | undefined, kept = ''): string {
  return address ? `<a${kept} href="${escapeAttribute(address)}">${escapeText(text)}</a>` : escapeText(text)
}
