import type { Node } from '@tiptap/pm/model'
import { EntityType } from '@/shared/constants'
import type { ConversionContext } from '../ConversionContext'
import { withSlashes } from '../ConversionContext'
import { readMarkdown } from '../reader/readMarkdown'
import { writeMention } from '../writer/writeMention'
import { extractWikilinks, resolveWikilink } from './wikilinks'

/** A link as it stands in a text, to a page that is no longer found by it. */
interface OutdatedLink {
  link: string
  pageId: string
  oc: string | null
}

export function findOutdatedLinks(
  markdown: string,
  formerPaths: Record<string, string>,
  context: ConversionContext,
): OutdatedLink[] {
  const links = new Set(markdown.split('\n').flatMap(extractWikilinks))
  return [...links].flatMap(link => findMovedPage(link, formerPaths, context) ?? [])
}

/**
 * The text with new links in the place of the outdated ones; the rest stays, for a person may have written it. Null when
 * the same words stand elsewhere too, in a code sample perhaps, or mean another page by now.
 */
export function renewLinks(
  markdown: string,
  outdated: OutdatedLink[],
  page: Node,
  context: ConversionContext,
): string | null {
  const linksOfPage = listPageLinks(page)
  const newLinks: string[] = []
  let renewed = markdown
  for (const { link, pageId, oc } of outdated) {
    const own = linksOfPage.filter(({ attrs }) => attrs.id === pageId)
    const node = own.find(({ attrs }) => attrs.oc === oc) ?? own.find(({ attrs }) => !attrs.oc)
    if (!node) continue
    const newLink = writeMention(node, context).replace(/^!/, '')
    newLinks.push(newLink)
    renewed = renewed.replaceAll(link, () => (link.includes('\\|') ? newLink.replace('|', '\\|') : newLink))
  }

  const read = readMarkdown(renewed, context)
  const text = JSON.stringify(read.toJSON())
  const isElsewhere = newLinks.some(link => text.includes(JSON.stringify(link).slice(1, -1)))
  return !isElsewhere && hasSameLinks(read, linksOfPage, outdated) ? renewed : null
}

function findMovedPage(
  link: string,
  formerPaths: Record<string, string>,
  { storage, vaultId }: ConversionContext,
): OutdatedLink | null {
  // In a table the sign before a name is escaped.
  for (const { link: path, oc = null } of resolveWikilink(link.slice(2, -2).replaceAll('\\|', '|'))) {
    const leadsTo = (filepath: string | null | undefined) => withSlashes(filepath ?? '', storage.sep).endsWith(path)
    const moved = Object.entries(formerPaths).find(([id, formerPath]) => {
      return leadsTo(formerPath) && !leadsTo(storage.getById(vaultId, EntityType.DOCUMENT, id)?.filepath)
    })
    if (moved) return { link, pageId: moved[0], oc }
    if (storage.getByIndex(vaultId, EntityType.DOCUMENT, path).length) return null
  }
  return null
}

function hasSameLinks(read: Node, linksOfPage: Node[], outdated: OutdatedLink[]): boolean {
  const links = listPageLinks(read)
  const countIn = (nodes: Node[], pageId: string) => nodes.filter(({ attrs }) => attrs.id === pageId).length
  return outdated.every(({ pageId }) => countIn(links, pageId) === countIn(linksOfPage, pageId))
}

function listPageLinks(page: Node): Node[] {
  const links: Node[] = []
  page.descendants(node => {
    if (node.type.name === 'inlineDocumentLink') links.push(node)
  })
  return links
}
