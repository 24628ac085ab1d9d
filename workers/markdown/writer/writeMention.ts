import type { Node } from '@tiptap/pm/model'
import { EntityType } from '@/shared/constants'
import { escapeText } from '@/shared/pageHtml/escapeHtml'
import { namingIds } from '@/shared/pageHtml/namePlaceholders'
import type { ConversionContext } from '../ConversionContext'
import { withSlashes } from '../ConversionContext'
import { escapePath, pathBetween } from '@/shared/vaultFolder/addresses'
import { normalizeDocumentLink } from '../links/normalizeDocumentLink'
import { escapeAddress } from './writeLink'
import { writeStoredElement } from './writeStoredElement'

/** Writes links, formulas and the like within a line. A picker in which nothing has been chosen yet is not written. */
export function writeMention(node: Node, context: ConversionContext): string {
  const { attrs } = node
  switch (node.type.name) {
    case 'inlineDocumentLink':
      return writePageLink(node, context)
    case 'inlineEvent':
      return writeEvent(node, context)
    case 'inlineKatex':
      return attrs.expression ? `$${String(attrs.expression).trim()}$` : ''
    case 'autocomplete':
      return `/${String(attrs.id ?? '')}`
    default: {
      const issue = linkToIssue(node)
      return issue ? writeIssue(issue) : ''
    }
  }
}

/** A mention as a link, whose title may say what it leads to. */
export interface MentionLink {
  text: string
  href: string
  title: string | null
}

export function linkToIssue({ type, attrs }: Node): MentionLink | null {
  const [id, url] = [String(attrs.id ?? ''), String(attrs.url ?? '')]
  const link = (kind: string, name = url) => ({ text: name, href: url, title: id ? `preview:velnor/${kind}` : null })
  switch (type.name) {
    case 'github-link':
      return link(`github/${id.startsWith('github_Issue') ? 'issue' : 'pull'}`)
    case 'jira-link':
      return link(`jira/${id}`)
    case 'linear-link':
      return link(`linear/${id}`, [attrs.identifier, attrs.title].filter(Boolean).join(' ') || url)
    default:
      return null
  }
}

/** A "$" or "`" in the name would pair with the next one in the paragraph. */
function writeIssue({ text, href, title }: MentionLink): string {
  return `[${text.replace(/[\\[\]`<$]/g, '\\$&')}](${escapeAddress(href)}${title ? ` "${title}"` : ''})`
}

/**
 * `[[Plan]]`, or `[[Work/Plan]]` where other pages have the same name. `oc` is what the link has behind that, such as
 * "#Goals|the goals".
 */
function writePageLink(node: Node, context: ConversionContext): string {
  const { storage, vaultId, vaultFolder, spellings } = context
  const { id, preview, oc, title: lastTitle } = node.attrs as Record<string, string | undefined>
  const prefix = preview ? '!' : ''
  const page = storage.getById(vaultId, EntityType.DOCUMENT, id ?? '')
  const isGone = !page || storage.isRemoved(vaultId, EntityType.DOCUMENT, page.id)
  const lastPath = withSlashes(page?.filepath ?? '', storage.sep)
  const former = isGone && spellings?.findGone(lastPath, lastTitle ?? '', oc)
  const spelling = former ? prefix + former : spellings?.find(node)
  if (spelling) return spelling
  if (!page) return lastTitle ? `${prefix}[[${lastTitle}${oc ?? ''}]]` : ''

  const title = page.title ?? ''
  const file = normalizeDocumentLink(vaultFolder, withSlashes(page.filepath ?? '', storage.sep)) || title
  const shortest = storage.getLeastCommonPath(vaultId, EntityType.DOCUMENT, `${file}.md`)
  const target = withSlashes(shortest, storage.sep).replace(/\.md$/, '')
  // In `[[Bob #1]]` other programs would look for the heading "1" of a page "Bob".
  const path = target.includes('#') && !preview ? linkToPage(node, context) : null
  if (path) return `[${path.text.replace(/[\\[\]]/g, '\\$&')}](${path.href} "preview:velnor/page")`
  if (oc && !(oc.startsWith('|') && oc.slice(1).trim() === target)) return `${prefix}[[${target}${oc}]]`

  const needsName = target !== title && title && !/[[\]\n]/.test(title)
  return `${prefix}[[${target}${needsName ? `|${title}` : ''}]]`
}

/** The way to a page from the file of this one. */
export function linkToPage({ attrs }: Node, context: ConversionContext): MentionLink | null {
  const { storage, vaultId, entity, vaultFolder } = context
  const page = storage.getById(vaultId, EntityType.DOCUMENT, String(attrs.id))
  if (!page?.filepath) return null
  const [anchor = '', alias] = String(attrs.oc ?? '').split('|', 2)
  const from = withSlashes(entity.filepath ?? '', storage.sep) || vaultFolder
  const way = escapePath(pathBetween(from, withSlashes(page.filepath, storage.sep)))
  return { text: alias ?? page.title ?? '', href: way + anchor.replaceAll(' ', '%20'), title: null }
}

/** An event without a file cannot be linked, so it is written as its element, with its name for other programs. */
function writeEvent(node: Node, context: ConversionContext): string {
  const { storage, vaultId, vaultFolder } = context
  const id = String(node.attrs.id)
  if (!id || id === 'new') return ''
  const event = storage.getById(vaultId, EntityType.EVENT, id)
  const filepath = withSlashes(event?.filepath ?? '', storage.sep)
  if (vaultFolder && filepath.startsWith(vaultFolder)) return `[[${normalizeDocumentLink(vaultFolder, filepath)}]]`
  return writeStoredElement(node, escapeText(nameOfEvent(id, context) ?? String(node.attrs.name ?? '')))
}

export function nameOfEvent(id: string, { storage, vaultId }: ConversionContext): string | undefined {
  const names = namingIds(id).map(naming => {
    const { summary, title } = storage.getById(vaultId, EntityType.EVENT, naming) ?? {}
    return summary ?? title
  })
  return names.find(Boolean)
}
