import { decodeHTML } from 'entities/decode'
import { escapeAttribute, escapeText } from '@/shared/pageHtml/escapeHtml'
import { findAddresses, findPictures, readAttribute, readDefinition, type Addresses } from '@/shared/pageHtml/patterns'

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
/** Of the stored form, in which neither texts nor attributes hold "<" or ">". */
const tag = /(<[^<>]*>)/g
const paragraph = /(<p(?: [^<>]*)?>)([^]*?)<\/p>/g

const tags = /<(?!br\s*\/?>)(?=[a-z]\w*[\s/])/gi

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
  const lines = answer.split('\n').filter(line => line.trim())
  return cleanPage(lines.map(line => `<p>${escapeText(line.trimEnd())}</p>`).join(''))
}

/** The window also draws the pictures that a page holds as text, such as "see ![](https://a.org/b.png)". */
function withoutTextPictures(html: string): string {
  const addresses = findAddresses(paragraphsOf(html).map(textOf))
  let link = false
  let code = false
  return html
    .split(tag)
    .map((part, index) => {
      if (index % 2 === 0) return code ? part : withoutPictures(decodeHTML(part), addresses, link)
      const name = /^<(\/?)(a|code)\b/.exec(part)
      if (name?.[2] === 'a') link = !name[1]
      if (name?.[2] === 'code') code = !name[1]
      return part.replace(/ data-reference="[^"]*"/, '')
    })
    .join('')
}

function withoutPictures(text: string, addresses: Addresses, isInLink: boolean): string {
  let html = ''
  let end = 0
  for (const { from, to, src, href } of findPictures(text, addresses)) {
    if (!isOutside(src)) continue
    const written = isInLink ? escapeText(src) : [src, href ?? ''].filter(isOutside).map(linkTo).join(' ')
    html += escapeText(text.slice(end, from)) + written
    end = to
  }
  return html + escapeText(text.slice(end))
}

/** A picture that the page already holds may wait for the address of `[photo]: https://a.org/b.png`. */
function withoutDefinitions(html: string): string {
  return html.replace(paragraph, (all, start: string, words: string) => {
    const { href = '' } = readDefinition(textOf(words)) ?? {}
    return isOutside(href) ? `${start}${linkTo(href)}</p>` : all
  })
}

/** A picture that lies in the vault stays. */
function withLink(element: string, attributes: string): string {
  const address = decodeHTML(readAttribute(attributes, 'src') ?? '')
  return isOutside(address) ? `<p>${linkTo(address)}</p>` : element
}

function linkTo(address: string): string {
  return `<a href="${escapeAttribute(address)}">${escapeText(address)}</a>`
}

function isOutside(address: string): boolean {
  return /^https?:/i.test(address)
}

function paragraphsOf(html: string): string[] {
  return [...html.matchAll(paragraph)].map(([, , words = '']) => words)
}

function textOf(html: string): string {
  return decodeHTML(html.replace(tag, ''))
}
