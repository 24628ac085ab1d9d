import { decodeHTML } from 'entities/decode'
import { Marked } from 'marked'
import { escapeAttribute, escapeText } from '@/shared/pageHtml/escapeHtml'
import { findAddresses, findPictures, readAttribute, readDefinition, type Addresses } from '@/shared/pageHtml/patterns'
import { plainWords } from '@/shared/pageHtml/plainWords'

/*
 * A page or an issue that the model reads can tell it to write a picture whose address holds what else it has read.
 * So nothing that it writes may fetch anything by being looked at.
 */

const fences = /```(?:mermaid)?/g
const frontMatter = /^\s*---[^]*?\n[^\S\n]*---/
const settingsAndShapes = /%%\{[^]*?(?:\}%%|$)|@\{[^]*?(?:\}|$)/g
const stylesWithFunctions = /(^|;)[ \t]*(?:style|classDef|linkStyle)\s.*\(.*/gim
const links = /(^|;)[ \t]*(?:click|links?|properties|details)\s+\w.*/gim
const addresses = /\b(?:url|image-set)\s*\(/gi
const tags = /<(?!br\s*\/?>)(?=[a-z]\w*[\s/])/gi

/** What the marks of an answer mean, for a text that is to have none: as HTML, each line on its own. */
const markdown = new Marked({
  tokenizer: {
    // "5*3*2 cm" and "10~20 min, 30~40 min" have no marks.
    emStrong: (text, _masked, before) => (/\w/.test(before ?? '') && !text.startsWith('**') ? undefined : false),
    del: text => (text.startsWith('~~') ? false : undefined),
  },
  renderer: {
    html: ({ text }) => escapeText(text),
    br: () => '\n',
    link({ raw, text, href, tokens }) {
      const words = this.parser.parseInline(tokens)
      return raw.startsWith('[') && text !== href ? `${words} (${escapeText(href)})` : words
    },
    // A number may belong to the words: "3. Oktober" begins like a list.
    listitem({ raw, tokens }) {
      return `${/^\s*\d+[.)]/.exec(raw)?.[0] ?? ''} ${this.parser.parse(tokens)}\n`
    },
    tablecell({ tokens }) {
      return `${this.parser.parseInline(tokens)} `
    },
  },
})

/** Neither texts nor attributes of a stored page hold "<" or ">". */
const storedTag = /(<[^<>]*>)/g
const storedParagraph = /(<p(?: [^<>]*)?>)([^]*?)<\/p>/g

/** What the model says around a fence is no part of the diagram. */
export function readDiagram(answer: string): string {
  const fenced = /```[ \t]*(?:mermaid[ \t]*)?\n([^]*?)(?:```|$)/i.exec(answer)?.[1]
  return cleanDiagram(fenced ?? answer)
}

/** A diagram without what can name a picture: settings, shapes with data, functions in styles, and HTML. */
export function cleanDiagram(diagram: string): string {
  const cleaned = diagram
    .replace(fences, '')
    .replace(frontMatter, '')
    .replace(settingsAndShapes, '')
    .replace(stylesWithFunctions, '$1')
    .replace(links, '$1')
    .replace(addresses, '(')
    .replace(tags, '< ')
  // Taking something out can join what stood on both sides of it into something new to take out. So this goes on until
  // nothing changes.
  return cleaned === diagram ? cleaned : cleanDiagram(cleaned)
}

/** The stored form of a page, as the converter has written it, with links in place of pictures and videos. */
export function cleanPage(html: string): string {
  const shown = html
    .replace(/<div data-youtube-video[^>]*><iframe([^>]*)><\/iframe><\/div>/g, withLink)
    .replace(/<(?:img|image-component)\b([^>]*)>(?:<\/image-component>)?/g, withLink)
    .replace(/(<mermaid-component expression=")([^"]*)/g, (_, start: string, expression: string) => {
      const diagram = cleanDiagram(decodeHTML(expression).replaceAll('\\n', '\n'))
      return start + escapeAttribute(diagram.replaceAll('\n', '\\n'))
    })
  return withoutDefinitions(withoutTextPictures(shown))
}

/** An answer that is written into a page as plain text, each line as a paragraph of the stored form. */
export function cleanText(answer: string): string {
  const html = markdown.parse(answer, { async: false })
  const lines = html.split('\n').flatMap(line => plainWords(line) || [])
  return cleanPage(lines.map(line => `<p>${escapeText(line)}</p>`).join(''))
}

/** The window also draws the pictures that a page holds as text, such as "see ![](https://a.org/b.png)". */
function withoutTextPictures(html: string): string {
  const addresses = findAddresses(paragraphsOf(html).map(textOf))
  let link = false
  let code = false
  return html
    .split(storedTag)
    .map((part, index) => {
      if (index % 2 === 0) return code ? part : withoutPictures(decodeHTML(part), addresses, link)
      const [, slash, name] = /^<(\/?)(a|code)\b/.exec(part) ?? []
      if (name === 'code') code = !slash
      if (name !== 'a') return part
      link = !slash
      // The line with its address may be gone.
      return part.replace(/ data-reference="[^"]*"/, '').replaceAll('![', '!%5B')
    })
    .join('')
}

function withoutPictures(text: string, addresses: Addresses, isInLink: boolean): string {
  let html = ''
  let end = 0
  for (const { from, to, src, href } of findPictures(text, addresses)) {
    const picture = text.slice(from, to)
    html += escapeText(withoutOpenings(text.slice(end, from)))
    if (!isOutside(src)) html += escapeText(mayNameOutside(picture) ? withoutOpenings(picture) : picture)
    else if (isInLink) html += escapeText(withoutOpenings(src))
    else html += [src, href ?? ''].filter(isOutside).map(linkTo).join(' ')
    end = to
  }
  return html + escapeText(withoutOpenings(text.slice(end)))
}

/**
 * What is no picture now, since it stands in a comment for example, can become one when the page is read from its file:
 * there an address among the words is a link, and ends the comment.
 */
function withoutOpenings(text: string): string {
  return text.replace(/!(?=\[)|<(?=img\s)/gi, '$& ')
}

/** A picture that the page already holds may wait for the address of `[photo]: https://a.org/b.png`. */
function withoutDefinitions(html: string): string {
  return html.replace(storedParagraph, (all, start: string, words: string) => {
    const { href = '' } = readDefinition(textOf(words)) ?? {}
    return isOutside(href) ? `${start}${linkTo(href)}</p>` : all
  })
}

/** A picture that lies in the vault stays. In its file, its words could be those of another picture. */
function withLink(element: string, attributes: string): string {
  const address = decodeHTML(readAttribute(attributes, 'src') ?? '')
  if (isOutside(address)) return `<p>${linkTo(address)}</p>`
  return mayNameOutside(attributes) ? element.replace(/ (?:alt|title)="[^"]*"/g, '') : element
}

function linkTo(found: string): string {
  const address = found.replaceAll('![', '!%5B')
  return `<a href="${escapeAttribute(address)}">${escapeText(address)}</a>`
}

/** A browser passes over blanks in an address, and takes `//a.org` for one on the web. */
function isOutside(address: string): boolean {
  return /^(?:https?:|[\\/]{2})/i.test(address.replace(/[\s\p{Cc}]+/gu, ''))
}

function mayNameOutside(text: string): boolean {
  return /https?:|[\\/]\s*[\\/]/i.test(text)
}

function paragraphsOf(html: string): string[] {
  return [...html.matchAll(storedParagraph)].map(([, , words = '']) => words)
}

function textOf(html: string): string {
  return decodeHTML(html.replace(storedTag, ''))
}
