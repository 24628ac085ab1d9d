import { unescape } from 'lodash-es'
import { escapeAttribute, escapeText } from '../escapeHtml'
import { changeHeaderReferences } from './headerReferences'
import { changeWrittenReferences, type ChangeTarget, type Reference } from './writtenReferences'

interface PageTexts {
  content?: string | null
  /** The lines of the page's front matter, which other programs read. */
  yamlHeader?: unknown
}

/** Everything in a stored page that names a page or a file. Code is none. */
export function listReferences({ content, yamlHeader }: PageTexts): Reference[] {
  const references: Reference[] = []
  const add = (reference: Reference) => void references.push(reference)
  if (content) changeReferences(content, add)
  if (typeof yamlHeader === 'string') changeHeaderReferences(yamlHeader, add)
  return references
}

const mayBeReference = /\[|&lt;|(?:src|href|poster|srcset)=/
const mayRefer = new RegExp(`<(?:a|img|image-component|inline-document-link|vue-document) |${mayBeReference.source}`)
const LONGEST_NAME = 24
const elements: Record<string, { attribute: RegExp; by: 'id' | 'address'; isPicture: boolean }> = {
  a: { attribute: /(\shref=([\"']))(.*?)\2/, by: 'address', isPicture: false },
  img: { attribute: /(\ssrc=([\"']))(.*?)\2/, by: 'address', isPicture: true },
  'image-component': { attribute: /(\sid=([\"']))(.*?)\2/, by: 'id', isPicture: true },
  'inline-document-link': { attribute: /(\sid=([\"']))(.*?)\2/, by: 'id', isPicture: false },
  'vue-document': { attribute: /(\sid=([\"']))(.*?)\2/, by: 'id', isPicture: false },
}

/** The content of a page in which its references name what `change` answers for them. */
export function changeReferences(html: string, change: ChangeTarget): string {
  if (!mayRefer.test(html)) return html
  let changed = ''
  let end = 0
  let codeDepth = 0
  const replace = (from: number, to: number, text: string) => {
    if (text === html.slice(from, to)) return
    changed += html.slice(end, from) + text
    end = to
  }
  for (let at = 0; at < html.length;) {
    const tagFrom = html.indexOf('<', at)
    const textTo = tagFrom < 0 ? html.length : tagFrom
    const text = codeDepth === 0 ? html.slice(at, textTo) : ''
    if (mayBeReference.test(text)) replace(at, textTo, changeText(text, change))
    if (tagFrom < 0) break

    at = html.indexOf('>', tagFrom) + 1 || html.length
    const [, slash, name = ''] = /^<(\/?)([a-z-]+)/.exec(html.slice(tagFrom, tagFrom + LONGEST_NAME)) ?? []
    if (name === 'code') codeDepth = Math.max(0, codeDepth + (slash ? -1 : 1))
    else if (!slash && Object.hasOwn(elements, name))
      replace(tagFrom, at, changeTag(html.slice(tagFrom, at), name, change))
  }
  return changed + html.slice(end)
}

function changeText(text: string, change: ChangeTarget): string {
  const written = unescape(text)
  const changed = changeWrittenReferences(written, change, 'text')
  return changed === written ? text : escapeText(changed)
}

function changeTag(tag: string, name: string, change: ChangeTarget): string {
  const { attribute, ...kind } = elements[name]!
  const [all = '', start = '', , value = ''] = attribute.exec(tag) ?? []
  // "new" is the id of a page that is still to be chosen.
  const target = value && value !== 'new' && change({ ...kind, target: unescape(value), place: 'element' })
  return target ? tag.replace(all, () => start + escapeAttribute(target) + all.slice(start.length + value.length)) : tag
}
