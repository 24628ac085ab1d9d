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

/** Tags that refer to something, code, and the signs of what a text can refer to. All else is passed over. */
const marks =
  /<(?:a|img|image-component|inline-document-link|vue-document)(?=\s)|<\/?code(?=[\s>])|\[|&lt;|(?:src|href|poster|srcset|data)=/g
const elements: Record<string, { attribute: RegExp; by: 'id' | 'address'; isPicture: boolean }> = {
  a: { attribute: /(\shref=(["']))(.*?)\2/, by: 'address', isPicture: false },
  img: { attribute: /(\ssrc=(["']))(.*?)\2/, by: 'address', isPicture: true },
  'image-component': { attribute: /(\sid=(["']))(.*?)\2/, by: 'id', isPicture: true },
  'inline-document-link': { attribute: /(\sid=(["']))(.*?)\2/, by: 'id', isPicture: false },
  'vue-document': { attribute: /(\sid=(["']))(.*?)\2/, by: 'id', isPicture: false },
}

/** The content of a page in which its references name what `change` answers for them. */
export function changeReferences(html: string, change: ChangeTarget): string {
  let changed = ''
  let end = 0
  let codeDepth = 0
  const replace = (from: number, to: number, text: string) => {
    if (text === html.slice(from, to)) return
    changed += html.slice(end, from) + text
    end = to
  }
  marks.lastIndex = 0
  for (let match = marks.exec(html); match; match = marks.exec(html)) {
    const { index, 0: mark } = match
    const textFrom = html.lastIndexOf('>', index) + 1
    const isTag = mark.startsWith('<')
    const isText = !isTag && html.lastIndexOf('<', index) < textFrom
    const to = isText ? html.indexOf('<', index) : html.indexOf('>', index) + 1
    const next = to > 0 ? to : html.length

    if (mark.endsWith('code')) codeDepth = Math.max(0, codeDepth + (mark === '</code' ? -1 : 1))
    else if (isTag) replace(index, next, changeTag(html.slice(index, next), mark.slice(1), change))
    else if (isText && codeDepth === 0) replace(textFrom, next, changeText(html.slice(textFrom, next), change))
    marks.lastIndex = next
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
