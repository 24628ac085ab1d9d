import { Fragment, type Attrs, type Mark, type Node } from '@tiptap/pm/model'
import { EntityType } from '@/shared/constants'
import { createMark, createNode, createText, literal } from '@/shared/markdown/pageNodes'
import { escapeText } from '@/shared/pageHtml/escapeHtml'
import { plainWords } from '@/shared/pageHtml/plainWords'
import type { ConversionContext } from '../ConversionContext'
import { toFileForms } from '../htmlForms'
import { sourceOfDiagram } from './writeCodeBlock'
import { addressOfVideo, nameImage } from './writeImage'
import { linkToIssue, linkToPage, nameOfEvent, type MentionLink } from './writeMention'
import { writeStoredElement } from './writeStoredElement'

/**
 * Writes a table on one line of HTML that other programs understand: pictures and pages are named by their address, as
 * in markdown. What has no address keeps its element, with its name for people to read. An ordinary link to a file has
 * its address as its title, too, since it is no mention of the page. `readHtmlTable` is its reverse.
 */
export function writeHtmlTable(table: Node, context: ConversionContext): string {
  return nameElements(toFileForms(writeStoredElement(toPlainNode(table, context))), context)
}

const elementsWithName = /(<(inline-event|inline-document-link|jira-issue) [^<>]*>)[^<>]*(?=<\/\2>)/g

function nameElements(html: string, context: ConversionContext): string {
  return html.replace(elementsWithName, (_found, tag: string) => {
    const name = plainWords(tag, (element, id) => (element === 'inline-event' ? nameOfEvent(id, context) : undefined))
    return tag + escapeText(name)
  })
}

/** The names may be others by now, or on another device. */
export function withoutNames(html: string): string {
  return html.replace(elementsWithName, '$1')
}

function toPlainNode(node: Node, context: ConversionContext): Node {
  if (!node.isLeaf) {
    const written: Node[] = []
    for (const child of node.children) {
      const plain = toPlainNode(child, context)
      written.push(child.isText ? plain : apartFrom(written.at(-1), plain))
    }
    return node.copy(Fragment.fromArray(written))
  }
  switch (node.type.name) {
    case 'text': {
      const { href, title } = (linkOf(node)?.attrs ?? {}) as Record<string, string | null>
      const isFile = !title && /^(?![a-z][\w+.-]*:)[^#]/i.test(href ?? '')
      return withLink(node, { reference: null, ...(isFile && { title: href }) })
    }
    case 'image':
    case 'imageComponent': {
      const named = nameImage(node, context)
      return named ? createNode('image', { ...named }) : node
    }
    case 'youtube': {
      const address = addressOfVideo(node)
      return address ? createNode('image', { src: address, alt: address }) : node
    }
    case 'mermaid-component':
      return createNode('codeBlock', { language: 'mermaid' }, literal(sourceOfDiagram(node), []))
    default:
      return toLink(node, context) ?? node
  }
}

/** Two mentions of one page that touch each other would be read as one link. A blank in the title tells them apart. */
function apartFrom(before: Node | undefined, node: Node): Node {
  const link = linkOf(node)
  return link?.isInSet(before?.marks ?? []) ? withLink(node, { title: `${String(link.attrs.title ?? '')} ` }) : node
}

export function linkOf({ marks }: Node): Mark | undefined {
  return marks.find(({ type }) => type.name === 'link')
}

export function withLink(node: Node, changes: Attrs): Node {
  const link = linkOf(node)
  return link ? node.mark(createMark('link', { ...link.attrs, ...changes }).addToSet(node.marks)) : node
}

function toLink(node: Node, context: ConversionContext): Node | null {
  const link = node.type.name === 'inlineDocumentLink' ? linkToFile(node, context) : linkToIssue(node)
  if (!link?.text) return null
  const { text, href, title } = link
  return createText(text, createMark('link', { href, title }).addToSet(node.marks))
}

/** The title of a link that shows the page itself, as `![[Plan]]` does. */
export const embedTitle = 'preview:velnor/embed'

function linkToFile(node: Node, context: ConversionContext): MentionLink | null {
  const { storage, vaultId } = context
  const id = String(node.attrs.id)
  const hasFile = /[\\/]/.test(storage.getById(vaultId, EntityType.DOCUMENT, id)?.filepath ?? '')
  const link = hasFile && !storage.isRemoved(vaultId, EntityType.DOCUMENT, id) ? linkToPage(node, context) : null
  return link && { ...link, title: node.attrs.preview ? embedTitle : null }
}
