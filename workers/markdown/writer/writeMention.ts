import type { Node } from '@tiptap/pm/model'
import { EntityType } from '@/shared/constants'
import { escapeText } from '@/shared/pageHtml/escapeHtml'
import { namingIds } from '@/shared/pageHtml/namePlaceholders'
import type { ConversionContext } from '../ConversionContext'
import { withSlashes } from '../ConversionContext'
import { escapePath, pathBetween } from '../links/addresses'
import { normalizeDocumentLink } from '../links/normalizeDocumentLink'
import { escapeAddress } from './writeLink'
import { writeStoredElement } from './writeStoredElement'

/** Writes links, formulas and the like within a line. A picker in which nothing has been chosen yet is not written. */
export function writeMention(node: Node, context: ConversionContext): string {
  const { attrs } = node
  const [id, url] = [String(attrs.id ?? ''), String(attrs.url ?? '')]
  switch (node.type.name) {
    case 'inlineDocumentLink':
      return writePageLink(node, context)
    case 'inlineEvent':
      return writeEvent(node, context)
    case 'inlineKatex':
      return attrs.expression ? `$${String(attrs.expression).trim()}$` : ''
    case 'github-link':
      return writeIssue(url, url, id && `github/${id.startsWith('github_Issue') ? 'issue' : 'pull'}`)
    case 'jira-link':
      return writeIssue(url, url, id && `jira/${id}`)
    case 'linear-link': {
      const name = [attrs.identifier, attrs.title].filter(Boolean).join(' ')
      return writeIssue(name || url, url, id && `linear/${id}`)
    }
    case 'autocomplete':
      return `/${id}`
    default:
      return ''
  }
}

/** A "$" or "`" in the name would pair with the next one in the paragraph. */
function writeIssue(name: string, url: string, kind: string): string {
  const [text, address] = [name.replace(/[\\[\]`<$]/g, '\\$&'), escapeAddress(url)]
  return kind ? `[${text}](${address} "preview:velnor/${kind}")` : `[${text}](${address})`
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
  const former = isGone && lastTitle && spellings?.findByTitle(lastTitle, oc)
  const spelling = former ? prefix + former : spellings?.find(node)
  if (spelling) return spelling
  if (!page) return lastTitle ? `${prefix}[[${lastTitle}${oc ?? ''}]]` : ''

  const title = page.title ?? ''
  const path = normalizeDocumentLink(vaultFolder, withSlashes(page.filepath ?? '', storage.sep)) || title
  const shortest = storage.getLeastCommonPath(vaultId, EntityType.DOCUMENT, `${path}.md`)
  const target = withSlashes(shortest, storage.sep).replace(/\.md$/, '')
  // In `[[Bob #1]]` other programs would look for the heading "1" of a page "Bob".
  if (target.includes('#') && !preview && page.filepath) return writePagePath(page.filepath, title, oc ?? '', context)
  if (oc && !(oc.startsWith('|') && oc.slice(1).trim() === target)) return `${prefix}[[${target}${oc}]]`

  const needsName = target !== title && title && !/[[\]\n]/.test(title)
  return `${prefix}[[${target}${needsName ? `|${title}` : ''}]]`
}

function writePagePath(filepath: string, title: string, oc: string, context: ConversionContext): string {
  const [anchor = '', alias] = oc.split('|', 2)
  const { storage, entity, vaultFolder } = context
  const from = withSlashes(entity.filepath ?? '', storage.sep) || vaultFolder
  const address = escapePath(pathBetween(from, withSlashes(filepath, storage.sep))) + anchor.replaceAll(' ', '%20')
  return `[${(alias ?? title).replace(/[\\[\]]/g, '\\$&')}](${address} "preview:velnor/page")`
}

/** An event without a file cannot be linked, so it is written as its element, with its name for other programs. */
function writeEvent(node: Node, { storage, vaultId, vaultFolder }: ConversionContext): string {
  const id = String(node.attrs.id)
  if (!id || id === 'new') return ''
  const event = storage.getById(vaultId, EntityType.EVENT, id)
  const filepath = withSlashes(event?.filepath ?? '', storage.sep)
  if (vaultFolder && filepath.startsWith(vaultFolder)) return `[[${normalizeDocumentLink(vaultFolder, filepath)}]]`
  const names = namingIds(id).map(naming => {
    const { summary, title } = storage.getById(vaultId, EntityType.EVENT, naming) ?? {}
    return summary ?? title
  })
  return writeStoredElement(node, escapeText(names.find(Boolean) ?? String(node.attrs.name ?? '')))
}
