import { unescape } from 'lodash-es'
import { escapeAttribute } from '../escapeHtml'
import { readDefinition } from './definitions'

/**
 * What names a file or a page in a text, as files have it: `[plan](Plan.md)`, `![bay](bay.png)`, `![[bay.png|300]]`,
 * `<img src="bay.png">` or `[bay]: bay.png`. A page holds in its text what it has no element for.
 */
export interface WrittenReference {
  /** Its indexes in the text. */
  from: number
  to: number
  /**
   * "address": the way from the page, or an address on the web. "name": the end of a path, as in `[[Work/Plan]]`.
   * "label": a line such as `[bay]: bay.png` has the address.
   */
  by: 'address' | 'name' | 'label'
  /** With nothing escaped: "img/my%20bay.png", or "bay" in `![photo][bay]`. */
  target: string
  /** The indexes of the target as it is written. */
  targetFrom: number
  targetTo: number
  isPicture: boolean
  /** `[plan](Plan.md)` */
  isLink?: boolean
  /** What stands between the brackets: "photo" in `![photo](bay.png)`, "|300" in `![[bay.png|300]]`. */
  words?: string
  /** With its quotes. */
  title?: string
  /** Of HTML. */
  tag?: string
}

/** Something in a page that names a page or a file. */
export interface Reference {
  /**
   * "id": the record of a page or an image. "address": the way from the page, "../img/bay.png", or an address on the
   * web. "name": the end of a path, as in `[[Work/Plan]]`.
   */
  by: 'id' | 'address' | 'name'
  target: string
  isPicture: boolean
  /**
   * "element": the page knows it as a link or picture. "text": the page has it as its file does. "file", "header": there
   * everything is text.
   */
  place: 'element' | 'text' | 'file' | 'header'
}

/** Answers what a reference is to name instead, or nothing where it stays. */
export type ChangeTarget = (reference: Reference) => string | null | undefined | void

const attributeNames = 'src|href|poster|srcset|data'
const htmlAttribute = String.raw`[a-z][a-z-]*=(?:"[^"\n]*"|'[^'\n]*'|\d+%?(?=[\s/>]))`
const signs = new RegExp(
  [
    String.raw`\\[^\n]`,
    '(?<ticks>`+)',
    String.raw`<!--.*?(?:-->|$)`,
    // HTML can go on in the next lines.
    String.raw`(?<tag><[a-z][a-z\d-]*\s(?:(?:[^<>\n"']|"[^"<\n]*"|'[^'<\n]*')*(?:>|$)|[^<>\n]*>))`,
    String.raw`^[ \t]*(?<attributes>${htmlAttribute}(?:[ \t]+${htmlAttribute})*)`,
    String.raw`!?\[\[(?<name>(?:[^[\]\n]|\[[^[\]\n]*\])+)\]\]`,
    String.raw`(?<opening>!?\[)`,
    String.raw`\](?:\((?<address>[^()\n]*(?:\([^()\n]*\)[^()\n]*)*)\)|\[(?<label>[^[\]\n]*)\])?`,
  ].join('|'),
  'gim',
)
const attributes = new RegExp(`(?:^|\\s)(${attributeNames})\\s*=\\s*(?:"([^"]*)|'([^']*)|([^\\s"'>]+))`, 'gi')
const mayBeWritten = new RegExp(String.raw`\[|<[a-z]|(?:${attributeNames})=`, 'i')

/** The references in a text, in the order in which they end. In code and comments there are none. */
export function findWrittenReferences(text: string): WrittenReference[] {
  if (!mayBeWritten.test(text)) return []
  const found: WrittenReference[] = []
  const openings: number[] = []
  const endOfCode = findCodeEnds(text)
  signs.lastIndex = 0
  for (let match = signs.exec(text); match; match = signs.exec(text)) {
    const { ticks, tag, attributes: line, name, opening, address, label } = match.groups!
    const { index: from, 0: all } = match
    const to = from + all.length
    if (ticks) signs.lastIndex = endOfCode(to, ticks.length)
    else if (tag ?? line) found.push(...readTag((tag ?? line)!, to))
    else if (name) found.push(readName(name, from, to, all.startsWith('!')))
    else if (opening) openings.push(from)
    else if (all.startsWith(']') && openings.length > 0) {
      const reference = readBrackets(text, [openings.pop()!, from, to], address, label)
      if (reference) found.push(reference)
    }
  }
  return found
}

/** The text in which the references name what `change` answers for them. */
export function changeWrittenReferences(text: string, change: ChangeTarget, place: Reference['place']): string {
  let changed = ''
  let end = 0
  for (const reference of findWrittenReferences(text)) {
    const { by, target, isPicture, tag, targetFrom, targetTo } = reference
    if (by === 'label' || targetFrom < end || !isReferenceIn(place, reference)) continue
    const renewed = change({ by, target, isPicture, place })
    if (!renewed || renewed === target) continue
    const needsBrackets = by === 'address' && !tag && /\s/.test(renewed)
    changed += text.slice(end, targetFrom) + (needsBrackets ? `<${renewed}>` : tag ? escapeAttribute(renewed) : renewed)
    end = targetTo
  }
  return changed + text.slice(end)
}

function isReferenceIn(place: Reference['place'], { isLink, title, words }: WrittenReference): boolean {
  // `[Bob #1](Bob%20%231.md "preview:velnor/page")` is known by the id of its page.
  if (!isLink || title?.startsWith('"preview:velnor/')) return !isLink
  // In a page it is an element. As text it is none, unless it is a link around a picture.
  return place !== 'text' || words!.includes('![')
}

/** Answers a function that finds the end of code that began with so many "`" before an index. */
function findCodeEnds(text: string): (from: number, ticks: number) => number {
  // Without this, a text full of "`" that nothing closes would be searched to its end for each of them.
  const unclosed = new Set<number>()
  return (from, ticks) => {
    const fence = '`'.repeat(ticks)
    for (let at = unclosed.has(ticks) ? -1 : text.indexOf(fence, from); at !== -1; at = text.indexOf(fence, at)) {
      const start = at
      while (text[at] === '`') at++
      if (at - start === ticks) return at
    }
    unclosed.add(ticks)
    return from
  }
}

function readTag(tag: string, to: number): WrittenReference[] {
  const from = to - tag.length
  return [...tag.matchAll(attributes)].flatMap(({ 0: all, 1: name = '', 2: double, 3: single, 4: bare, index }) => {
    const value = double ?? single ?? bare ?? ''
    const valueFrom = from + index + all.length - value.length
    const isPicture = /^<img\s.*>$/i.test(tag) && /^src$/i.test(name)
    // "bay.png 1x, large.png 2x"
    const targets = value.matchAll(/^srcset$/i.test(name) ? /([^\s,]+)[^,]*/g : /(\S(?:.*\S)?)/g)
    return [...targets].map(({ 1: written = '', index: at }) => {
      const targetFrom = valueFrom + at
      const target = { target: unescape(written), targetFrom, targetTo: targetFrom + written.length }
      return { from, to, by: 'address', ...target, isPicture, tag }
    })
  })
}

/**
 * What stands behind "#" or "|" is no part of a file's name. A page can have a "#" in its name: "Bob #1" is left whole.
 */
function readName(text: string, from: number, to: number, isPicture: boolean): WrittenReference {
  const [, written = ''] = /^(.*?\.\w{2,8}(?=#)|[^|]*?(?=\\?(?:\||$)))/.exec(text)!
  const targetFrom = to - ']]'.length - text.length
  const targetTo = targetFrom + written.length
  return {
    from,
    to,
    by: 'name',
    target: written.trim(),
    targetFrom,
    targetTo,
    isPicture,
    words: text.slice(written.length),
  }
}

/** `from` is the index of the opening bracket or of the "!" before it, `middle` that of the closing one. */
function readBrackets(
  text: string,
  [from, middle, to]: readonly [number, number, number],
  address: string | undefined,
  label: string | undefined,
): WrittenReference | null {
  const isPicture = text[from] === '!'
  if (address === undefined && label === undefined && !isPicture)
    return text[to] === ':' ? readDefinitionAt(text, from) : null
  const words = text.slice(from + (isPicture ? 2 : 1), middle)
  if (address === undefined) {
    const target = label?.trim() ? label : words
    return target ? { from, to, by: 'label', target, targetFrom: middle, targetTo: to, isPicture, words } : null
  }
  const found = readAddress(address, isPicture)
  if (!found) return null
  const { target, title, length } = found
  const targetFrom = middle + ']('.length + address.search(/\S|$/)
  const targetTo = targetFrom + length
  return { from, to, by: 'address', target, targetFrom, targetTo, isPicture, isLink: !isPicture, words, title }
}

interface Address {
  target: string
  title: string
  /** Of the target as it is written. */
  length: number
}

/** `Plan.md "My plan"` or `<My plan.md>`. A picture can also be `my bay.png`, as people write the names of files. */
function readAddress(text: string, isPicture: boolean): Address | null {
  const trimmed = text.trim()
  const [first = ''] = /^(?:<[^<>]*>|\S*)/.exec(trimmed)!
  const isAlone = first === trimmed || /^\s+(?:".*"|'.*'|\(.*\))$/.test(trimmed.slice(first.length))
  if (!isAlone && !isPicture) return null
  const written = isAlone ? first : trimmed.split(/"|\s'[^']*'$/, 1)[0]!.trimEnd()
  const target = written.startsWith('<') && written.endsWith('>') ? written.slice(1, -1) : written
  return { target: unescapeAddress(target), title: trimmed.slice(written.length).trim(), length: written.length }
}

function unescapeAddress(address: string): string {
  return /[\\&]/.test(address) ? unescape(address.replace(/\\([!-/:-@[-`{-~])/g, '$1')) : address
}

/** Only an address with an ending counts: "[note]: Plan" is mostly a text. */
function readDefinitionAt(text: string, start: number): WrittenReference | null {
  const indent = /(?<=^|\n) {0,3}$/.exec(text.slice(Math.max(0, start - 4), start))
  if (!indent) return null
  const from = start - indent[0].length
  const end = text.indexOf('\n', start)
  const to = end < 0 ? text.length : end
  const definition = readDefinition(text.slice(from, to))
  if (!definition || !/\.\w+(?:[?#].*)?$/.test(definition.href)) return null
  const { name, href, hrefFrom, hrefTo } = definition
  const target = { target: href, targetFrom: from + hrefFrom, targetTo: from + hrefTo }
  return { from, to, by: 'address', ...target, isPicture: false, words: name }
}
