import { apiRoot } from '@/shared/cloud/contract'
import { collectContentIds, collectPictureAddresses, referencePatterns } from '@/shared/pageHtml/patterns'

/** The text of a page as strangers get it, with what it refers to. */
export interface PublicContent {
  /** Its HTML, cut where a link names another page: whether that is public can change at any time. */
  parts: string[]
  /** The ids of the pages between those. */
  pages: string[]
  events: string[]
  images: string[]
  /** The addresses of images that stand in a line of text. */
  pictures: string[]
}

const openingTag = /<([a-z][a-z\d-]*)(\s[^<>]*)?>/gi
const attribute = /\s([a-z][a-z-]*)=(?:"([^"]*)"|'([^']*)')/gi

/** The address of an image in somebody's vault. */
const ownImage = new RegExp(`${apiRoot}/[^/]+/images/`)

const links = new Set(['inline-document-link', 'vue-document'])
const withId = new Set(['image-component', 'inline-event', 'jira-link', 'jira-issue', 'github-link', 'linear-link'])
const plainAttributes = new Set(
  'class start end completed data-type data-youtube-video colspan rowspan alt width expression url identifier'.split(
    ' ',
  ),
)

/** Of the attributes, only those that a reader sees something of: the others tell of pages and files that are private. */
export function toPublicContent(html: string): PublicContent {
  const parts: string[] = []
  const pages: string[] = []
  let part = ''
  let end = 0
  for (const match of html.matchAll(openingTag)) {
    const [tag, name = '', attributes = ''] = match
    part += html.slice(end, match.index)
    end = match.index + tag.length
    const found = [...attributes.matchAll(attribute)].map(([text, key = '', ...values]) => ({
      text,
      key: key.toLowerCase(),
      value: values.find(value => value !== undefined) ?? '',
    }))
    part += `<${name}`
    if (links.has(name)) {
      parts.push(part)
      pages.push(found.find(({ key, value }) => key === 'id' && /^[\w-]+$/.test(value))?.value ?? '')
      part = '>'
    } else {
      const kept = found.filter(({ key, value }) => isPublicAttribute(name, key, value))
      part += `${kept.map(({ text }) => text).join('')}>`
    }
  }

  return {
    parts: [...parts, part + html.slice(end)],
    pages,
    events: collectContentIds(html, referencePatterns.events),
    images: collectContentIds(html, referencePatterns.images),
    pictures: [...new Set(collectPictureAddresses(html))],
  }

  function isPublicAttribute(element: string, key: string, value: string): boolean {
    if (key === 'id') return withId.has(element)
    if (key === 'title') return element === 'a' || element === 'img' || element === 'image-component'
    if (key === 'href') return /^(?:https?|mailto):/i.test(value)
    if (key === 'src') return /^(?:https?|data):/i.test(value) && !ownImage.test(value)
    return plainAttributes.has(key)
  }
}
