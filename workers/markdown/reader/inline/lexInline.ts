import { Lexer, Marked, type Token, type TokenizerExtension, type Tokens } from 'marked'
import {
  endsInWord,
  extractWikilinks,
  formulaSource,
  leadingFormulaSource,
  markSource,
  type LinkDefinition,
} from '@/shared/pageHtml/patterns'

/** `[[Plan]]` is a link to a page of the vault, and `![[Plan]]` shows that page, or a picture. */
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

const highlightPattern = new RegExp(`^${markSource('==')}`, 'u')
const mathPattern = new RegExp(`^${formulaSource}`, 'u')
const leadingMathPattern = new RegExp(`^${leadingFormulaSource}`, 'u')
const masked = new RegExp(`\\[\\[(?:(?!\\[\\[)[^\\n])*?\\]\\]|(?<![\\\\$])${formulaSource}`, 'gu')
/** In how many letters the end of a `[[link]]` is looked for. More would take very long in a text full of "[[". */
const longestLink = 2000
/** `![](my photo.png)`: strictly an address has no blanks, but people write the names of their files as they are. */
const imagePattern = /^!\[([^[\]\n]*)\]\(([^()"<>\n]+?)(?:(?<= )(?:"([^"\n]*)"|'([^'()\n]*)'))?\)/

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
    const [raw, text, href, title, singleQuoted] = match
    return { type: 'image', raw, text, href: href!.trim(), title: title ?? singleQuoted ?? null }
  },
}

const highlight: TokenizerExtension = {
  name: 'highlight',
  level: 'inline',
  start: source => source.indexOf('=='),
  tokenizer(source, tokens) {
    const match = source.startsWith('==') && !endsInWord(textBefore(tokens)) ? highlightPattern.exec(source) : null
    return match && !isCodeOpen(tokens)
      ? { type: 'highlight', raw: match[0], tokens: this.lexer.inlineTokens(match[1]!) }
      : undefined
  },
}

const math: TokenizerExtension = {
  name: 'math',
  level: 'inline',
  start: source => source.indexOf('$'),
  tokenizer(source, tokens) {
    const leading = tokens.length ? null : leadingMathPattern.exec(source)
    if (leading) return { type: 'math', raw: leading[0], expression: leading[1]!.trim() }
    // Of "$$" in the middle of a line the second is none either.
    const match = source.startsWith('$') && !textBefore(tokens).endsWith('$') ? mathPattern.exec(source) : null
    return match && !isCodeOpen(tokens) ? { type: 'math', raw: match[0], expression: match[1] } : undefined
  },
}

/** The two characters before the next token, if they are text. */
function textBefore(tokens: Token[]): string {
  const last = tokens.at(-1)
  return last?.type === 'text' ? last.raw.slice(-2) : ''
}

/** Whether a "`" stands open in the line. What follows is code that is still being written. */
function isCodeOpen(tokens: Token[]): boolean {
  let isOpen = false
  let length = 0
  for (let at = tokens.length - 1; at >= 0 && length < longestLink; at--) {
    const { type, raw } = tokens[at]!
    if (type !== 'text') continue
    const text = raw.slice(-longestLink)
    const lineStart = text.lastIndexOf('\n') + 1
    for (let tick = text.indexOf('`', lineStart); tick >= 0; tick = text.indexOf('`', tick + 1)) isOpen = !isOpen
    if (lineStart > 0) break
    length += text.length
  }
  return isOpen
}

const marked = new Marked({
  gfm: true,
  extensions: [wikilink, image, highlight, math],
  // Two blanks or a backslash before a line break mean nothing here: each line is a paragraph anyway.
  tokenizer: { br: () => undefined },
  // The asterisk in `[[a*b]]` or `$a*b$` begins or ends no emphasis.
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
