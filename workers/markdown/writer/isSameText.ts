import type { Mark, Node } from '@tiptap/pm/model'
import { EntityType } from '@/shared/constants'
import { createText } from '@/shared/markdown/pageNodes'
import type { ConversionContext } from '../ConversionContext'
import { isAddressOf } from './writeLink'
import { writeMention } from './writeMention'

/** Whether a text that was read back is what was meant. An address such as "https://a.org" may have become a link. */
export function isSameText(found: readonly Node[], meant: readonly Node[], context: ConversionContext): boolean {
  const links = addressesIn(meant)
  return describe(found, links, context) === describe(meant, links, context)
}

/** The same where blanks at the ends of a line do not count: in headings, list items and cells. */
export function isSameLine(found: readonly Node[], meant: readonly Node[], context: ConversionContext): boolean {
  const links = addressesIn(meant)
  return describe(found, links, context).trim() === describe(meant, links, context).trim()
}

function addressesIn(nodes: readonly Node[]): ReadonlySet<unknown> {
  return new Set(nodes.flatMap(({ marks }) => marks.map(({ attrs }) => attrs.href as unknown)))
}

/** An address that is a link by itself counts as text, unless it is one of these links. */
function describe(nodes: readonly Node[], links: ReadonlySet<unknown>, context: ConversionContext): string {
  let description = ''
  let lastMarks = ''
  for (const node of nodes.flatMap(node => asInFile(node, context))) {
    const marks = node.marks
      .filter(mark => links.has(mark.attrs.href) || !isOwnAddress(mark, node))
      .map(describeMark)
      .join()
    // Whether a blank is bold cannot be seen.
    const isSeen = !node.isText || node.text!.trim() !== ''
    const blanks = node.isText ? /^\s*/.exec(node.text!)![0] : ''
    description += blanks
    if (isSeen && marks !== lastMarks) description += `\u0000${marks}\u0000`
    if (isSeen) lastMarks = marks
    description += node.isText ? node.text!.slice(blanks.length) : `\u0001${JSON.stringify(node.mark([]).toJSON())}`
  }
  return description
}

/**
 * A link to a page as it comes back from a file: without the title that its page last had. A link to a page that is not
 * known comes back as text.
 */
function asInFile(node: Node, context: ConversionContext): Node[] {
  if (node.type.name !== 'inlineDocumentLink') return [node]
  const id = String(node.attrs.id)
  const written = writeMention(node, context)
  const { storage, vaultId, spellings } = context
  const isKnown =
    storage.getById(vaultId, EntityType.DOCUMENT, id) && !storage.isRemoved(vaultId, EntityType.DOCUMENT, id)
  if (isKnown && !spellings?.isLinkInText(written.replace(/^!/, '')))
    return [node.type.create({ id, title: written }, null, node.marks)]
  return written ? [createText(written, node.marks)] : []
}

function describeMark(mark: Mark): string {
  const { href, title, diffType } = mark.attrs
  return JSON.stringify([mark.type.name, href, title, diffType])
}

function isOwnAddress(mark: Mark, node: Node): boolean {
  if (mark.type.name !== 'link' || mark.attrs.title) return false
  return isAddressOf(node.text ?? '', String(mark.attrs.href))
}
