import { Fragment, type Node } from '@tiptap/pm/model'
import { EntityType } from '@/shared/constants'
import { escapeText } from '@/shared/pageHtml/escapeHtml'
import { plainWords } from '@/shared/pageHtml/plainWords'
import type { ConversionContext } from '../ConversionContext'
import { toFileForms } from '../htmlForms'
import { createMark, createNode, createText, literal } from '../pageNodes'
import { sourceOfDiagram } from './writeCodeBlock'
import { addressOfVideo, nameImage } from './writeImage'
import { linkToIssue, linkToPage, nameOfEvent, type MentionLink } from './writeMention'
import { writeStoredElement } from './writeStoredElement'

/**
 * Writes a table on one line of HTML that other programs understand: pictures and pages are named by their address, as
 * in markdown. What has no address keeps its element, with its name for people to read. `readHtmlTable` is its reverse.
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
  if (!node.isLeaf) return node.copy(Fragment.fromArray(node.children.map(child => toPlainNode(child, context))))
  switch (node.type.name) {
    case 'text': {
      const link = node.marks.find(({ type, attrs }) => type.name === 'link' && attrs.reference)
      return link ? node.mark(createMark('link', { ...link.attrs, reference: null }).addToSet(node.marks)) : node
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
