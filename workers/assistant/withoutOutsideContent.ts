import { decodeHTML } from 'entities/decode'
import { escapeAttribute } from '@/shared/pageHtml/escapeHtml'
import { readAttribute } from '@/shared/pageHtml/patterns'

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
  return html
    .replace(/<div data-youtube-video[^>]*><iframe([^>]*)><\/iframe><\/div>/g, (_, found: string) => linkTo(found))
    .replace(/<(?:img|image-component)\b([^>]*)>(?:<\/image-component>)?/g, (_, found: string) => linkTo(found))
    .replace(/(<mermaid-component expression=")([^"]*)/g, (_, start: string, expression: string) => {
      const diagram = cleanDiagram(decodeHTML(expression).replaceAll('\\n', '\n'))
      return start + escapeAttribute(diagram.replaceAll('\n', '\\n'))
    })
}

function linkTo(attributes: string): string {
  const address = decodeHTML(readAttribute(attributes, 'src') ?? '')
  const written = /^https?:/.test(address) && escapeAttribute(address)
  return written ? `<p><a href="${written}">${written}</a></p>` : '<p></p>'
}
