import { Fragment, type Node, type Schema } from '@tiptap/pm/model'
import { languageOf } from '../../embeds/code/languageOf'

/** What a number stands for in the source. */
interface Hidden {
  content: Fragment
  /** The signs at the start of a line that the reader may take away. `content` is how they were pasted. */
  signs?: string
}

/** "- [ ] ", for example, with the blanks before it. */
const signsPattern = /^\s*(?:(?:[-*+>]|\d{1,9}[.)]|#{1,6}|\[[ xX]?\])\s+)+/

/**
 * Writes pasted lines as text that the reader of markdown understands, and puts what is no text back into the blocks that
 * it makes: bold words, links and the like. In the text a number stands for each, between signs that no text has.
 */
export class PastedSource {
  private readonly hidden: Hidden[] = []

  constructor(private readonly schema: Schema) {}

  write(content: Fragment): string {
    const signs = signsPattern.exec(plainTextOf(content))?.[0] ?? ''
    const pasted = content.cut(0, signs.length)
    const isPlain = pasted.content.every(isPlainText) && !/[^\S \t]/.test(signs)
    if (isPlain) return this.writeText(content)
    // They count also where they are bold, or have blanks behind them that do not break.
    const known = signs.replace(/[^\S\t]/g, ' ')
    return known + this.add({ content: pasted, signs: known }) + this.writeText(content.cut(signs.length))
  }

  private writeText({ content }: Fragment): string {
    return content.map(node => (isPlainText(node) ? node.text! : this.add({ content: Fragment.from(node) }))).join('')
  }

  /** Keeps the reader from taking the first signs of a line for more than text. */
  asText(line: string): string {
    return line.replace(/^\s*/, indent => indent + this.add({ content: Fragment.empty }))
  }

  /** What was pasted for this part of the source. */
  wordsOf(text: string): string {
    return plainTextOf(this.contentOf(text))
  }

  private add(hidden: Hidden): string {
    return `\uFDD0${this.hidden.push(hidden) - 1}\uFDD1`
  }

  /** Answers the block in the schema of the editor. */
  restore({ type, attrs, isTextblock, textContent, children }: Node): Node {
    const own = this.schema.nodes[type.name]!
    const { expression, language } = attrs as Record<string, string | undefined>
    if (expression) return own.create({ ...attrs, expression: plainTextOf(this.contentOf(expression)) })
    if (!isTextblock)
      return own.create(
        attrs,
        children.map(child => this.restore(child)),
      )
    const content = this.contentOf(textContent)
    if (!own.spec.code) return own.create(attrs, content)
    const code = plainTextOf(content)
    return own.create({ ...attrs, language: languageOf(language) }, code ? this.schema.text(code) : null)
  }

  private contentOf(text: string): Fragment {
    const nodes: Node[] = []
    let from = 0
    for (const { 0: place, 1: number, index } of text.matchAll(/\uFDD0(\d+)\uFDD1/g)) {
      const { content, signs = '' } = this.hidden[Number(number)]!
      const before = text.slice(from, index)
      // What the reader has left of the signs goes back as it was pasted.
      const left = signs.endsWith(before) ? before.length : 0
      if (left < before.length) nodes.push(this.schema.text(before))
      nodes.push(...content.cut(signs.length - left).content)
      from = index + place.length
    }
    if (from < text.length) nodes.push(this.schema.text(text.slice(from)))
    return Fragment.from(nodes)
  }
}

function isPlainText({ text, marks }: Node): boolean {
  return text !== undefined && marks.length === 0 && !/[\n\uFDD0]/.test(text)
}

function plainTextOf(content: Fragment): string {
  return content.textBetween(0, content.size, '', '\uFFFC')
}
