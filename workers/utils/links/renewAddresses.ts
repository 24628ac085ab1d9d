import { unescape } from 'lodash-es'
import { EntityType } from '@/shared/constants'
import { escapeAttribute } from '@/shared/pageHtml/escapeHtml'
import { findLinkedFile } from '@/shared/pageHtml/patterns'
import { withSlashes, type ConversionContext } from '../ConversionContext'

const links = /(<a [^>]*?href=")([^"]+)/g
/** Lines such as "[plan]: Plan.md", which give links their address. */
const definitions = /(<p>\[[^\]^<][^\]<]*\]: *)([^<\s?#]+\.md(?:[?#][^<\s]*)?)(?=(?: +["'(][^<]*)?<\/p>)/g

/**
 * The page with links to where the files of other pages are now. Only those that name a file by the way there need it: the
 * others know their page by its id.
 */
export function renewAddresses(html: string, formerPaths: Record<string, string>, context: ConversionContext): string {
  if (!html.includes('<a ')) return html
  const idsByPath = new Map(
    Object.entries(formerPaths).map(([id, path]) => [withSlashes(path, context.storage.sep), id]),
  )
  const here = pathOf(context.entity.filepath, context)
  const formerHere = pathOf(formerPaths[context.entity.id ?? ''], context) || here

  const renew = (link: string, start: string, escaped: string) => {
    const address = unescape(escaped)
    const file = findLinkedFile(address, formerHere)
    const target = file && findPresentPath(file, idsByPath.get(file), context)
    if (!target || findLinkedFile(address, here) === target) return link
    return start + escapeAttribute(writeAddress(here, target, address))
  }
  return html.replace(links, renew).replace(definitions, renew)
}

function findPresentPath(file: string, movedId: string | undefined, context: ConversionContext): string | null {
  const { storage, vaultId } = context
  if (movedId) return pathOf(storage.getById(vaultId, EntityType.DOCUMENT, movedId)?.filepath, context)
  const page = storage.getByFilepath(vaultId, EntityType.DOCUMENT, file.replaceAll('/', storage.sep))
  return pathOf(page?.filepath, context) === file ? file : null
}

function pathOf(filepath: string | null | undefined, { storage }: ConversionContext): string {
  return withSlashes(filepath ?? '', storage.sep)
}

/** The way from one file to another, in the manner of the link's former address. */
function writeAddress(from: string, to: string, former: string): string {
  const [path = ''] = former.split(/[?#]/, 1)
  const folders = from.split('/').slice(0, -1)
  const segments = to.split('/')
  const parting = folders.findIndex((folder, at) => folder !== segments[at])
  const shared = parting < 0 ? folders.length : parting
  const way = [...folders.slice(shared).fill('..'), ...segments.slice(shared).map(escapeSegment)].join('/')
  const start = path.startsWith('./') && !way.startsWith('../') ? './' : ''
  return start + (path.endsWith('.md') ? way : way.replace(/\.md$/, '')) + former.slice(path.length)
}

function escapeSegment(segment: string): string {
  return segment.replace(/[ %?#:<>()"\\]/g, sign => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`)
}
