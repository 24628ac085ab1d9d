import { Fragment, type Mark, type Node } from '@tiptap/pm/model'
import { createNode, createParagraph } from '@/shared/markdown/pageNodes'
import { createDiagram } from '@/shared/markdown/readFence'
import { readPageHtml, writePageHtml } from '@/shared/pageHtml'
import { pageSchema } from '@/shared/pageHtml/schema'
import type { ConversionContext } from '../ConversionContext'
import { toFileForms, toPageForms } from '../htmlForms'
import { readMarkup } from '../readMarkup'
import { embedTitle, linkOf, withLink, withoutNames } from '../writer/writeHtmlTable'
import { readImage } from './inline/readImage'
import type { InlineReading } from './inline/readInline'
import { readIssueAddress, readPageAddress } from './inline/readMention'

/**
 * Reads a table that markdown cannot express, one with joined cells for example. HTML tables that other programs have
 * written stay text, because a page might lose parts of them. Which are ours is seen from the line alone: what its
 * addresses lead to may not be known here.
 */
export function readHtmlTable(
  line: string,
  { context, isOutline }: Pick<InlineReading, 'context' | 'isOutline'>,
): Node | null {
  if (!line.startsWith('<table><tbody>') || !line.endsWith('</table>')) return null
  // Former versions had the elements of pages in their files, where a link to a file was no mention.
  const isFormer = line.includes('<a target=')
  const written = toFileForms(withoutNames(line))
  const page = readPageHtml(toPageForms(written), pageSchema(), readMarkup)
  if (toFileForms(writePageHtml(page).replaceAll('\n', '&#10;')) !== written) return null
  const table = page.child(0)
  return isOutline || isFormer ? table : findMentioned(table, context)
}

/** Finds the pictures, pages and issues that the table names by their address. */
function findMentioned(node: Node, context: ConversionContext): Node {
  switch (node.type.name) {
    case 'image': {
      const { src, alt, title, width } = node.attrs as Record<string, string | null>
      const text = `${alt ?? ''}${width ? `|${width}` : ''}`
      const [found = node] = readImage({ href: String(src), text, title }, context) ?? []
      return found.isInline ? createParagraph([found]) : found
    }
    case 'codeBlock':
      return node.attrs.language === 'mermaid' ? createDiagram(node.textContent.split('\n')) : node
    default: {
      if (node.isLeaf) return node
      const children = node.children.map((child, at) =>
        child.isText
          ? readLink(child, [node.maybeChild(at - 1), node.maybeChild(at + 1)], context)
          : findMentioned(child, context),
      )
      return node.copy(Fragment.fromArray(children))
    }
  }
}

/** A link whose text has several parts, a bold word for example, stays as it is: a mention has a name only. */
function readLink(text: Node, beside: readonly (Node | null)[], context: ConversionContext): Node {
  const link = linkOf(text)
  if (link && link.attrs.title === link.attrs.href) return withLink(text, { title: null })
  if (!link || beside.some(node => node && link.isInSet(node.marks))) return text
  return readMention(link, text.text!, context)?.mark(link.removeFromSet(text.marks)) ?? text
}

function readMention({ attrs }: Mark, name: string, context: ConversionContext): Node | null {
  const href = String(attrs.href)
  const title = (attrs.title as string | null)?.trimEnd()
  if (title && title !== embedTitle) return readIssueAddress(href, name, title)
  const page = readPageAddress(href, name, context)
  return page && createNode(page.type.name, { ...page.attrs, preview: title ? true : null })
}
