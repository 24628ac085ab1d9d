import { once } from 'lodash-es'
import type { MovedPaths } from '@/shared/bus/requests/utils'
import { EntityType } from '@/shared/constants'
import { findAddressedFile, type ChangeTarget } from '@/shared/pageHtml/patterns'
import { withoutPageEnding } from '@/shared/vaultFolder'
import { withSlashes, type ConversionContext } from '../ConversionContext'
import { escapePath, pathBetween } from '@/shared/vaultFolder/addresses'
import { findMovedFile, leadsToPage, type MovedFiles } from './mayHoldOutdatedLinks'
import { normalizeDocumentLink } from './normalizeDocumentLink'

/**
 * Answers what a reference has to name now, so that it leads to the same file as before. `formerPaths` may also have
 * that of the page with the links itself.
 *
 * Example: "Work/Plan.md" was moved into the folder "Old". The address "Work/Plan.md#goals" becomes
 * "Old/Plan.md#goals".
 */
export function followFiles(moves: MovedPaths, movedFiles: MovedFiles, context: ConversionContext): ChangeTarget {
  const followAddress = createFollowAddress(moves, context)
  return ({ by, target, place }) => {
    if (by === 'address') return followAddress(target)
    // The page knows by its id what `[[Plan]]` leads to. A text like it may mean a page that is still to come.
    const isFollowed = by === 'name' && (place === 'header' || /\.\w+$/.test(withoutPageEnding(target)))
    const stays = moves.onlyDead && leadsToPage(`/${withoutPageEnding(target)}.md`, context)
    return isFollowed && !stays ? followName(target, movedFiles, context) : null
  }
}

/** For `[[img/bay.png]]`, or for `prev: "[[Plan]]"` in a front matter. */
function followName(name: string, movedFiles: MovedFiles, context: ConversionContext): string | null {
  const { storage, vaultId, vaultFolder } = context
  const present = findMovedFile(`/${withoutPageEnding(name)}.md`, movedFiles)
  if (!present) return null
  const isPage = withoutPageEnding(present) !== present
  if (!isPage && name.includes('/')) return normalizeDocumentLink(vaultFolder, present)
  const kind = isPage ? EntityType.DOCUMENT : EntityType.IMAGE
  const path = storage.getLeastCommonPath(vaultId, kind, present.replaceAll('/', storage.sep))
  return withoutPageEnding(withSlashes(path, storage.sep))
}

function createFollowAddress(
  { formerPaths, otherFiles = {}, onlyDead }: MovedPaths,
  context: ConversionContext,
): (address: string) => string {
  const { storage, vaultId, vaultFolder, entity } = context
  // Made when it is first needed: a whole folder may have moved, and most pages hold no address.
  const idsByPath = once(
    () =>
      new Map(
        Object.entries(formerPaths).flatMap(([id, paths]) =>
          paths.map(path => [withSlashes(path, storage.sep), id] as const),
        ),
      ),
  )
  const here = pathOf(entity.filepath, context)
  const formerHere = pathOf(formerPaths[entity.id ?? '']?.[0], context) || here

  function findPresentPath(file: string): string | null {
    const movedId = idsByPath().get(file)
    const pathIn = (kind: EntityType) => {
      const record = movedId
        ? storage.getById(vaultId, kind, movedId)
        : storage.getByFilepath(vaultId, kind, file.replaceAll('/', storage.sep))
      const path = pathOf(record?.filepath, context)
      return movedId || path === file ? path : ''
    }
    // What is known of media files without a record is as old as the last comparison of the folder.
    return (
      pathIn(EntityType.DOCUMENT) ||
      pathIn(EntityType.IMAGE) ||
      otherFiles[file] ||
      pathIn(EntityType.DEVICE_MEDIA) ||
      null
    )
  }

  function isThere(file: string): boolean {
    const records = [EntityType.DOCUMENT, EntityType.IMAGE].map(kind =>
      storage.getByFilepath(vaultId, kind, file.replaceAll('/', storage.sep)),
    )
    return otherFiles[file] === file || records.some(record => pathOf(record?.filepath, context) === file)
  }

  return address => {
    const named = findAddressedFile(address, formerHere, vaultFolder)
    if (!named) return address
    const isWhole = /\.\w+$/.test(named) && findPresentPath(named) !== null
    const target = findPresentPath(isWhole ? named : `${named}.md`)
    if (!target) return address
    const reached = `${findAddressedFile(address, here, vaultFolder)}${isWhole ? '' : '.md'}`
    if (reached === target || (onlyDead && isThere(reached))) return address
    return writeAddress(address.startsWith('/') ? vaultFolder : here, target, address, isWhole)
  }
}

function pathOf(filepath: string | null | undefined, { storage }: ConversionContext): string {
  return withSlashes(filepath ?? '', storage.sep)
}

/** The new address is like the former one: with "/" or "./" in front, or without ".md", where that was so. */
function writeAddress(from: string, to: string, former: string, isWhole: boolean): string {
  const [path = ''] = former.split(/[?#]/, 1)
  const way = escapePath(pathBetween(from, to))
  const start = /^(?:\/|\.\/)/.exec(way.startsWith('../') ? '' : path)?.[0] ?? ''
  return start + (isWhole ? way : way.replace(/\.md$/, '')) + former.slice(path.length)
}
