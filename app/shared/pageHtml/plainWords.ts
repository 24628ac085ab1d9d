import { decodeHTML } from 'entities/decode'

/** Words without markup, with the address where they are a link. */
export interface WordPart {
  text: string
  href?: string
}

/**
 * How the record that an element refers to is called now: `<inline-event id="…">` says nothing by itself. Without an
 * answer, the words are those that the page remembers.
 */
export type NameOf = (element: string, id: string, remembered: string) => string | undefined

type Attributes = Partial<Record<string, string>>

const tags = /(<\/?[a-z][^<>]*>|<!--[^<>]*-->)/i
const tagName = /^<\/?([a-z][\w-]*)/i
const attributePattern = /([\w:-]+)=(?:"([^"]*)"|'([^']*)')/g
const unreadable = new Set(['script', 'style'])
/** These stand within a line, some of them within a word. Any other tag parts what is before it from what follows. */
const inlineElements = new Set(
  (
    'a abbr b big code del em font i ins kbd mark s small span strong sub sup u inline-document-link vue-document ' +
    'inline-event inline-katex-component github-link jira-link linear-link'
  ).split(' '),
)

/** What the page itself remembers of a thing that it refers to. */
const rememberedWords: Record<string, (attributes: Attributes) => string | undefined> = {
  'inline-document-link': ({ title }) => title,
  'vue-document': ({ title }) => title,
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

/** The words that a reader of stored HTML sees, one after the other. It may also be the HTML of others. */
export function readWords(html: string, nameOf?: NameOf): WordPart[] {
  const parts: WordPart[] = []
  let href: string | undefined
  let hidden = ''
  // Pieces in odd places are tags.
  for (const [place, piece] of html.split(tags).entries()) {
    if (!piece) continue
    if (place % 2 === 0) {
      if (!hidden) parts.push({ text: decodeHTML(piece), ...(href && { href }) })
      continue
    }
    const name = tagName.exec(piece)?.[1]?.toLowerCase() ?? ''
    const isEnd = piece.startsWith('</')
    if (unreadable.has(name)) hidden = isEnd ? '' : name
    if (hidden || !name) continue
    if (name === 'a') href = isEnd ? undefined : readAttributes(piece).href
    if (!inlineElements.has(name)) parts.push({ text: ' ' })
    if (!isEnd) parts.push({ text: wordsOfElement(name, piece, nameOf), ...(href && { href }) })
  }
  return parts.filter(({ text }) => text)
}

/** The same in one line. */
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
  const remembered = (Object.hasOwn(rememberedWords, name) && rememberedWords[name]!(attributes)) || ''
  return (attributes.id && nameOf?.(name, attributes.id, remembered)) || remembered
}

export function readAttributes(tag: string): Attributes {
  const entries = [...tag.matchAll(attributePattern)].map(([, name = '', ...values]) => {
    return [name.toLowerCase(), decodeHTML(values.find(value => value !== undefined) ?? '')]
  })
  return Object.fromEntries(entries) as Attributes
}
