import { Lexer, Marked, type Token, type TokenizerExtension, type Tokens } from 'marked'
import type { LinkDefinition } from '@/shared/pageHtml/patterns'
import { extractWikilinks } from '../../links/wikilinks'

/** A link to a page of the vault, or with a "!" in front what it leads to. */
export interface WikilinkToken {
  type: 'wikilink'
  raw: string
  text: string
  isEmbed: boolean
}
interface MathToken {
  type: 'math'
  raw: string
  expression: string
}
interface HighlightToken {
  type: 'highlight'
  raw: string
  tokens: Token[]
}
export type InlineToken =
  | WikilinkToken
  | MathToken
  | HighlightToken
  | Tokens.Text
  | Tokens.Escape
  | Tokens.Codespan
  | Tokens.Strong
  | Tokens.Em
  | Tokens.Del
  | Tokens.Link
  | Tokens.Image
  | Tokens.Tag

/** The signs hug the text, so that a comparison is no highlight. */
const highlightPattern = /^==(?![\s=])([^=\n]*[^\s=])==(?!=)/
/**
 * The signs hug the formula and no digit follows, so that two prices are no formula. A dollar behind a backslash belongs
 * to it.
 */
const formula = /\$(?![\s$])((?:[^$\\]|\\[^])*)(?<![\s\\])\$(?!\d)/
const mathPattern = new RegExp(`^${formula.source}`)
const masked = new RegExp(`\\[\\[[^\\n]*?\\]\\]|(?<!\\\\)${formula.source}`, 'g')
/** Looking further would take very long in a text full of opening brackets. */
const longestLink = 2000
/** Paths in files hold blanks, which the rules for markdown links do not foresee. */
const imagePattern = /^!\[([^[\]\n]*)\]\(([^()"<>\n]+?)(?: +"([^"\n]*)")?\)/

const wikilink: TokenizerExtension = {
  name: 'wikilink',
  level: 'inline',
  start: source => {
    const at = source.indexOf('[[')
    return at > 0 && source[at - 1] === '!' ? at - 1 : at
  },
  tokenizer(source) {
    if (!source.startsWith('[[') && !source.startsWith('![[')) return undefined
    const isEmbed = source.startsWith('!')
    const line = source.slice(isEmbed ? 1 : 0, longestLink).split('\n', 1)[0]!
    const [link] = extractWikilinks(line)
    if (!link || !line.startsWith(link)) return undefined
    return { type: 'wikilink', raw: isEmbed ? `!${link}` : link, text: link.slice(2, -2), isEmbed }
  },
}

const image: TokenizerExtension = {
  name: 'imageWithBlanks',
  level: 'inline',
  start: source => source.indexOf('!['),
  tokenizer(source) {
    const match = source.startsWith('![') ? imagePattern.exec(source) : null
    if (!match) return undefined
    const [raw, text, href, title] = match
    return { type: 'image', raw, text, href: href!.trim(), title: title ?? null }
  },
}

const highlight: TokenizerExtension = {
  name: 'highlight',
  level: 'inline',
  start: source => source.indexOf('=='),
  tokenizer(source) {
    const match = source.startsWith('==') ? highlightPattern.exec(source) : null
    return match ? { type: 'highlight', raw: match[0], tokens: this.lexer.inlineTokens(match[1]!) } : undefined
  },
}

const math: TokenizerExtension = {
  name: 'math',
  level: 'inline',
  start: source => source.indexOf('$'),
  tokenizer(source) {
    const match = source.startsWith('$') ? mathPattern.exec(source) : null
    return match ? { type: 'math', raw: match[0], expression: match[1] } : undefined
  },
}

const marked = new Marked({
  gfm: true,
  extensions: [wikilink, image, highlight, math],
  // A line break stays in the text: it separates paragraphs, whatever stands before it.
  tokenizer: { br: () => undefined },
  // An asterisk in a link or a formula does not end an emphasis around it.
  hooks: {
    emStrongMask: source =>
      source.includes('[[') || source.includes('$')
        ? source.replace(masked, found => 'a'.repeat(found.length))
        : source,
  },
})

/** Addresses that a text defines for its links, by the name in lower case. */
export type LinkDefinitions = Record<string, LinkDefinition>

/** Much faster, and as good for a line without any of our own signs. */
const plainLexer = new Lexer(new Marked({ gfm: true }).defaults)
const vaultLexer = new Lexer(marked.defaults)
const ownSigns = /\[\[|!\[|==|\$|\n/
const noDefinitions = Object.create(null) as LinkDefinitions

export function lexInline(source: string, definitions = noDefinitions): InlineToken[] {
  const lexer = ownSigns.test(source) ? vaultLexer : plainLexer
  lexer.tokens.links = definitions
  Object.assign(lexer.state, { inLink: false, inRawBlock: false, linkEmitted: false })
  return lexer.inlineTokens(source) as InlineToken[]
}
