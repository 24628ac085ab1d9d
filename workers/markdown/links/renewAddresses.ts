import { once, unescape } from 'lodash-es'
import { EntityType } from '@/shared/constants'
import { escapeAttribute, escapeText } from '@/shared/pageHtml/escapeHtml'
import { findAddressedFile } from '@/shared/pageHtml/patterns'
import { withSlashes, type ConversionContext } from '../ConversionContext'
import { escapePath, pathBetween } from './addresses'

const attributes = /(<(?:a|img) [^>]*?(?:href|src)=")([^"]+)/g
/** Lines such as "[plan]: Plan.md", which give links their address. */
const definitions = /(<p>\[[^\]^<][^\]<]*\]: *)([^<\s?#]+\.\w+(?:[?#][^<\s]*)?)(?=(?: +["'(][^<]*)?<\/p>)/g
/** Pictures that a page has as text, in a list item for example. Code is matched first, so that none is found in it. */
const writtenPictures = /<code[ >][^]*?<\/code>|(!\[[^\]<]*\]\()((?:[^()<>\s&]|&amp;|\([^()<>\s]*\))+)/g
const code = '```[^]*?(?:```|$)|~~~[^]*?(?:~~~|$)|`[^`\\n]+`'
const pictures = new RegExp(
  String.raw`${code}|(!\[(?:[^\]\n]|\\\])*\]\()(<[^<>\n]+>|(?:[^()<>\s]|\([^()<>\s]*\))+)|(<img\s[^<>]*?src=")([^"]+)`,
  'g',
)

/** From an address to the one that leads to the same file now. */
export type FollowAddress = (address: string) => string

/**
 * `formerPaths` has the former path of each moved page or picture by its id, and maybe that of the page with the links
 * itself. `otherFiles` has the present paths of files without a record, such as "sketch.pdf", by their former ones.
 *
 * Example: "Work/Plan.md" was moved into the folder "Old". The address "Work/Plan.md#goals" becomes
 * "Old/Plan.md#goals".
 */
export function createFollowAddress(
  formerPaths: Record<string, string>,
  otherFiles: Record<string, string>,
  context: ConversionContext,
): FollowAddress {
  const { storage, vaultId, entity } = context
  // Made when it is first needed: a whole folder may have moved, and most pages hold no address.
  const idsByPath = once(
    () => new Map(Object.entries(formerPaths).map(([id, path]) => [withSlashes(path, storage.sep), id])),
  )
  const here = pathOf(entity.filepath, context)
  const formerHere = pathOf(formerPaths[entity.id ?? ''], context) || here

  function findPresentPath(file: string): string | null {
    const movedId = idsByPath().get(file)
    const records = [EntityType.DOCUMENT, EntityType.IMAGE, EntityType.DEVICE_MEDIA].map(kind =>
      movedId
        ? storage.getById(vaultId, kind, movedId)
        : storage.getByFilepath(vaultId, kind, file.replaceAll('/', storage.sep)),
    )
    const paths = records.map(record => pathOf(record?.filepath, context))
    return paths.find(path => path && (movedId || path === file)) ?? otherFiles[file] ?? null
  }

  return address => {
    const named = findAddressedFile(address, formerHere)
    if (!named) return address
    const isWhole = /\.\w+$/.test(named) && findPresentPath(named) !== null
    const target = findPresentPath(isWhole ? named : `${named}.md`)
    if (!target) return address
    const reached = findAddressedFile(address, here)
    return (isWhole ? reached : `${reached}.md`) === target ? address : writeAddress(here, target, address, isWhole)
  }
}

/**
 * Renews links and pictures in a page that have a path, `<a href="Work/Plan.md">`. All others know their page or image
 * by its id.
 */
export function renewAddresses(html: string, follow: FollowAddress): string {
  if (!/<a |<img |!\[/.test(html)) return html
  return html
    .replace(attributes, (_all, start: string, address: string) => start + escapeAttribute(follow(unescape(address))))
    .replace(definitions, (_all, start: string, address: string) => start + escapeText(follow(unescape(address))))
    .replace(writtenPictures, (all: string, start?: string, address?: string) =>
      start && address ? start + escapeText(follow(unescape(address))) : all,
    )
}

/** Renews the pictures in the text of a file. There all have a path, also those that the page knows by their ids. */
export function renewPictures(markdown: string, follow: FollowAddress): string {
  if (!/!\[|<img\s/.test(markdown)) return markdown
  return markdown.replace(pictures, (all: string, ...[start, address, tag, src]: (string | undefined)[]) => {
    if (tag && src) return tag + escapeAttribute(follow(unescape(src)))
    if (!start || !address) return all
    const isEnclosed = address.startsWith('<')
    const given = isEnclosed ? address.slice(1, -1) : address
    const renewed = follow(given)
    return renewed === given ? all : start + renewed
  })
}

function pathOf(filepath: string | null | undefined, { storage }: ConversionContext): string {
  return withSlashes(filepath ?? '', storage.sep)
}

/** The new address is like the former one: with "./" in front, or without ".md", where that was so. */
function writeAddress(from: string, to: string, former: string, isWhole: boolean): string {
  const [path = ''] = former.split(/[?#]/, 1)
  const way = escapePath(pathBetween(from, to))
  const start = path.startsWith('./') && !way.startsWith('../') ? './' : ''
  return start + (isWhole ? way : way.replace(/\.md$/, '')) + former.slice(path.length)
}
