import { decodeHTML } from 'entities/decode'
import { escapeAttribute, escapeText } from '@/shared/pageHtml/escapeHtml'
import { ownWordsOf } from '@/shared/pageHtml/linkWords'
import { toOrdinaryHtml } from '@/shared/pageHtml/ordinaryHtml'
import { findAddresses, findPictures, readDefinition, type Addresses } from '@/shared/pageHtml/patterns'
import { readAttributes } from '@/shared/pageHtml/plainWords'
import { publicElements, webAddress, type Attributes } from './publicElements'

/** What an element shows or links: a record by its id, or a file by its path. */
export interface Reference {
  kind: 'page' | 'event' | 'pageFile' | 'imageFile'
  name: string
  /** Those that its author gave to a link to a page. They may tell what a private page is about. */
  words?: string
}

/** The text of a page as strangers get it. */
export interface PublicContent {
  /**
   * The HTML, cut in pieces where an attribute names another record. Whether that record is public can change at any
   * time, so it is looked up for each visitor.
   */
  parts: string[]
  /** What stands between the parts. */
  references: Reference[]
  /** The ids of images that stand as blocks, not in a line of text. */
  images: string[]
}

/** Finds the tags of a page. Text that only begins like a tag counts as one too, and is left out. */
const markup =
  /<!--[^]*?(?:-->|$)|<(?<slash>\/?)(?<name>[a-z][a-z\d-]*)(?:\s[^<>"']*(?:(?:"[^"]*"|'[^']*')[^<>"']*)*)?>|<[a-z/!?][^<>]*>?/gi
const mayHoldAddress = /!\[|&lt;img\s|\]:/i

const mentions = new Set(['github-link', 'jira-link', 'linear-link', 'jira-issue'])
const unreadable = new Set('script style template noscript object svg math textarea select title'.split(' '))
/** Elements without content. In older pages some have no end tag. */
const single = new Set([
  ...['iframe', 'inline-document-link', 'inline-event'],
  ...[...publicElements.keys()].filter(name => name.includes('-')),
])

/** While a page is read, nobody else is answered. Even long books have only a tenth of this. */
const mostTags = 200_000
const tooLarge = '<p>This page is too large to be published.</p>'

/** The one place that decides what of a page leaves for the public. */
export function toPublicContent(html: string): PublicContent {
  const page = new PublicPage(html)
  let end = 0
  let tags = 0
  for (const match of html.matchAll(markup)) {
    if (++tags > mostTags) return { parts: [tooLarge], references: [], images: [] }
    page.addText(html.slice(end, match.index))
    end = match.index + match[0].length
    const { name = '', slash } = match.groups!
    if (slash) page.addEnd(name.toLowerCase())
    else if (name) page.addElement(name.toLowerCase(), readAttributes(match[0]))
  }
  page.addText(html.slice(end))
  return page.finish()
}

class PublicPage {
  private readonly content: PublicContent = { parts: [], references: [], images: [] }
  private readonly addresses: Addresses
  private part = ''
  /** The name of the element whose text is left out at the moment, such as "script". */
  private hiddenIn = ''
  private codeDepth = 0

  constructor(html: string) {
    this.addresses = findAddresses(html.includes(']:') ? html.split(/<[^<>]*>/).map(text => decodeHTML(text)) : [])
  }

  finish(): PublicContent {
    this.content.parts.push(this.part)
    return this.content
  }

  addElement(name: string, stored: Attributes): void {
    if (this.hiddenIn) return
    if (unreadable.has(name)) return void (this.hiddenIn = name)
    if (name === 'code') this.codeDepth++

    const { id = '', href = '' } = stored
    if (name === 'inline-document-link' || name === 'vue-document') {
      const words = ownWordsOf(stored.oc)
      return this.write('inline-document-link', {}, { kind: 'page', name: id, ...(words && { words }) })
    }
    if (name === 'inline-event') return this.write(name, {}, { kind: 'event', name: id })
    if (mentions.has(name)) return this.addMention(name, stored)

    const attributes = publicElements.get(name)?.(stored)
    if (!attributes) return
    if (name === 'image-component' && id) this.content.images.push(id)
    const leadsToFile = name === 'a' && href && !/^[^/?#]*:/.test(href)
    this.write(name, attributes, leadsToFile ? { kind: 'pageFile', name: href } : undefined)
  }

  addEnd(name: string): void {
    if (this.hiddenIn) return void (name === this.hiddenIn && (this.hiddenIn = ''))
    if (name === 'code' && this.codeDepth > 0) this.codeDepth--
    if (publicElements.has(name) && !single.has(name)) this.part += `</${name}>`
  }

  /** An image in a line of text is stored as markdown, with the path of its file. It becomes an element. */
  addText(text: string): void {
    if (this.hiddenIn) return
    // Beside a tag that is left out, a lone "<" would begin another one.
    if (this.codeDepth > 0 || !mayHoldAddress.test(text)) return void (this.part += text.replaceAll('<', '&lt;'))
    const line = decodeHTML(text)
    const definition = readDefinition(line)
    if (definition && !webAddress(definition.href)) return

    let end = 0
    for (const { from, to, src, alt, href, width, height } of findPictures(line, this.addresses)) {
      this.part += escapeText(line.slice(end, from))
      end = to
      const around = href ? 'a' : 'span'
      this.write(around, { class: 'text-picture', href: webAddress(href ?? '') })
      const address = webAddress(src)
      const file = address || /^[a-z]+:/i.test(src) ? undefined : ({ kind: 'imageFile', name: src } as const)
      this.write('image-component', { src: address, alt, width, height }, file)
      this.part += `</${around}>`
    }
    this.part += escapeText(line.slice(end))
  }

  /** A mention of an issue is shown by its words alone. What the record of the issue holds stays private. */
  private addMention(name: string, { id, key, identifier, url }: Attributes): void {
    this.part += toOrdinaryHtml(`<${name}${writeAttributes({ id, key, identifier, url: webAddress(url) })}>`)
  }

  private write(name: string, attributes: Attributes, reference?: Reference): void {
    this.part += `<${name}${writeAttributes(attributes)}`
    if (reference) {
      this.content.parts.push(this.part)
      this.content.references.push(reference)
      this.part = ''
    }
    this.part += single.has(name) ? `></${name}>` : '>'
  }
}

export function writeAttributes(attributes: Attributes): string {
  const given = Object.entries(attributes).filter(([, value]) => value !== undefined)
  return given.map(([name, value]) => ` ${name}="${escapeAttribute(value!)}"`).join('')
}
