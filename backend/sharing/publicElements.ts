import { apiRoot } from '@/shared/cloud/contract'
import { videoEmbedAddress } from '@/shared/pageHtml/patterns/videos'

export type Attributes = Partial<Record<string, string>>

/** Picks those of a stored element's attributes that strangers get. */
type PublicAttributes = (stored: Attributes) => Attributes

/** An image in somebody's vault. Its address may hold the token of its owner. */
const ownImage = new RegExp(`${apiRoot}/[^/]+/images/`)

export function webAddress(address = ''): string | undefined {
  return /^(?:https?|mailto|tel):/i.test(address) && !ownImage.test(address) ? address : undefined
}

const none: PublicAttributes = () => ({})
const formula: PublicAttributes = ({ expression }) => ({ expression })
const cell: PublicAttributes = ({ colspan, rowspan, style = '' }) => ({
  ...{ colspan, rowspan },
  style: /^text-align: ?(?:left|center|right)(?=;?$)/.exec(style)?.[0],
})
const look: PublicAttributes = ({ class: names = '' }) => ({
  class: names.split(/\s+/).find(name => /^(?:text-highlight|diff--\w+|language-[\w+#-]+)$/.test(name)),
})
const image: PublicAttributes = ({ src = '', alt, title, width }) => ({
  src: /^data:image\//i.test(src) ? src : webAddress(src),
  ...{ alt, title, width },
})

function division(stored: Attributes): Attributes {
  const { 'data-type': type, 'data-youtube-video': video, completed, start, end, rrule } = stored
  return type === 'taskItemContent'
    ? { 'data-type': type, completed, start, end, rrule }
    : { 'data-youtube-video': video }
}

/**
 * What leaves of a published page: these elements with what a reader sees of them. Of any other element only its words
 * do.
 */
export const publicElements = new Map<string, PublicAttributes>([
  ...'p h1 h2 h3 h4 h5 h6 blockquote ul li hr br pre table thead tbody tr strong b em i u s del sub sup kbd'
    .split(' ')
    .map((name): [string, PublicAttributes] => [name, none]),
  ['ol', ({ start }) => ({ start })],
  ['th', cell],
  ['td', cell],
  ['code', look],
  ['span', look],
  ['mark', look],
  ['div', division],
  ['a', ({ href, title }) => ({ href: webAddress(href), title })],
  ['iframe', ({ src = '' }) => ({ src: videoEmbedAddress(src) })],
  ['img', image],
  ['image-component', ({ id, ...stored }) => ({ id, ...image(stored) })],
  ['inline-katex-component', formula],
  ['block-katex-component', formula],
  ['mermaid-component', formula],
])
