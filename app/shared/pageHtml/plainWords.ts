import { decodeHTML } from 'entities/decode'
import { ownWordsOf } from './linkWords'

/** Words without markup, with the address where they are a link. */
export interface WordPart {
  text: string
  href?: string
}

/**
 * Answers the present name of the record to which an element refers. The title in
 * `<inline-document-link id="…" title="Plan">` may be an old one (`remembered`). That is taken when there is no answer.
 */
export type NameOf = (element: string, id: string, remembered: string) => string | undefined

type Attributes = Partial<Record<string, string>>

const tags = /(<\/?[a-z][^<>]*>|<!--[^<>]*-->)/i
const tagName = /^<\/?([a-z][\w-]*)/i
const attributePattern = /(?<![\w:-])([\w:-]+)=(?:"([^"]*)"|'([^']*)')/g
const unreadable = new Set(['script', 'style'])
/** Elements that do not separate words: `<b>W</b>ord` is one word. Any other tag does, as in `<p>a</p><p>b</p>`. */
const inlineElements = new Set(
  (
    'a abbr b big code del em font i ins kbd mark s small span strong sub sup u inline-document-link vue-document ' +
    'inline-event inline-katex-component github-link jira-link linear-link'
  ).split(' '),
)

/** The words that a page has itself for the things to which it refers. */
const rememberedWords: Record<string, (attributes: Attributes) => string | undefined> = {
  'inline-document-link': ({ title }) => title,
  'vue-document': ({ title }) => title,
  'inline-event': ({ name }) => name,
  'inline-katex-component': ({ expression }) => expression,
  'block-katex-component': ({ expression }) => expression,
  'mermaid-component': ({ expression }) => expression?.replaceAll('\\n', '\n'),
  'image-component': ({ alt }) => alt,
  img: ({ alt }) => alt,
  'github-link': ({ id, url }) => /\/\d+$/.exec(id ?? '')?.[0].replace('/', '#') ?? url,
  'jira-link': ({ id, url }) => id || url,
  'jira-issue': ({ key }) => key,
  'linear-link': ({ identifier, title, url }) => [identifier, title].filter(Boolean).join(' ') || url,
}

/**
 * The words that a person sees in a stored page, or in HTML from elsewhere.
 * `<p>See <a href="https://a.org">this</a></p>` is "See " and "this" with its address, between blanks.
 */
export function readWords(html: string, nameOf?: NameOf): WordPart[] {
  const parts: WordPart[] = []
  let href: string | undefined
  let hidden = ''
  // `split` answers texts and tags in turn.
  for (const [index, part] of html.split(tags).entries()) {
    if (!part) continue
    if (index % 2 === 0) {
      if (!hidden) parts.push({ text: decodeHTML(part), ...(href && { href }) })
      continue
    }
    const name = tagName.exec(part)?.[1]?.toLowerCase() ?? ''
    const isEnd = part.startsWith('</')
    if (unreadable.has(name)) hidden = isEnd ? '' : name
    if (hidden || !name) continue
    if (name === 'a') href = isEnd ? undefined : readAttributes(part).href
    if (!inlineElements.has(name)) parts.push({ text: ' ' })
    if (!isEnd) parts.push({ text: wordsOfElement(name, part, nameOf), ...(href && { href }) })
  }
  return parts.filter(({ text }) => text)
}

/** The words as one line of text. */
export function plainWords(html: string, nameOf?: NameOf): string {
  return readWords(html, nameOf)
    .map(({ text }) => text)
    .join('')
    .replace(/\s+/g, ' ')
    .trim()
}

function wordsOfElement(name: string, tag: string, nameOf?: NameOf): string {
  if (!name.includes('-') && name !== 'img') return ''
  const attributes = readAttributes(tag)
  const own = ownWordsOf(attributes.oc)
  if (own) return own
  const remembered = (Object.hasOwn(rememberedWords, name) && rememberedWords[name]!(attributes)) || ''
  return (attributes.id && nameOf?.(name, attributes.id, remembered)) || remembered
}

export function readAttributes(tag: string): Attributes {
  const entries = [...tag.matchAll(attributePattern)].map(([, name = '', ...values]) => {
    return [name.toLowerCase(), decodeHTML(values.find(value => value !== undefined) ?? '')]
  })
  return Object.fromEntries(entries) as Attributes
}
