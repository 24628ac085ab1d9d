import type { Folder, Image, StoredDocument } from '@/shared/records'
import {
  dayOfFile,
  folderOf,
  isInArchive,
  isNumberedName,
  lastSegment,
  withoutPageEnding,
  type FolderEntry,
  type Separator,
} from '@/shared/vaultFolder'
import type { WorkerContext } from '../context'
import { isArchivedFolder } from './findChanges'
import { fromDevice } from '../base/saveOptions'
import { readStoredFiles, type StoredFiles } from './StoredFiles'

/** From the old path to the new entry. */
export type Move = [from: string, to: FolderEntry]

/**
 * Gives the records of moved files and folders their new paths. They keep their ids, so links to them hold, and what
 * lies in a moved folder moves with it. A file may have moved into a folder that is new and has no record yet: that
 * folder is imported afterwards, with the id that it has in `entries`.
 *
 * `compared` are the records with which the moves were found, when nobody had watched the folder. A page that was edited
 * since is saved at its old path, and stays there.
 */
export async function moveRecords(
  context: WorkerContext,
  vaultId: string,
  newPath: (path: string) => string,
  entries: FolderEntry[],
  compared?: StoredFiles,
): Promise<void> {
  const { Documents, Projects, Images } = context.$deviceService
  const { sep } = context.$config
  const stored = await readStoredFiles(context, vaultId)
  const present = entries.filter(entry => entry.isDirectory && !isArchivedFolder(entry))
  const folderIds = new Map(present.map(entry => [entry.filepath, entry.id]))
  const archived = [...stored.folders.values()].filter(({ filepath }) => isInArchive(newPath(filepath)))
  for (const folder of archived) stored.folders.delete(folder.filepath)
  for (const [path, { id }] of stored.folders) folderIds.set(newPath(path), id)

  const isShared = Documents.vault(vaultId)?.type === 'remote'
  const listed = new Set(isShared ? entries.map(({ filepath }) => filepath) : [])
  const folders = [...stored.folders.keys()].flatMap(path => movedFolder(path, newPath(path), stored, folderIds, sep))
  // Another page that stays there may have got its file at the same moment.
  const isTaken = (path: string) => stored.pages.has(path) && newPath(path) === path
  const moving = [...stored.pages.keys()].filter(path => !isTaken(newPath(path)))
  const pages = moving.flatMap(path => {
    const inFolder = pathWithFolder(path, newPath, stored, sep)
    return movedPage(path, newPath(path), stored, folderIds, sep, listed).map(page => ({
      ...page,
      // The page may have moved already with its folder, which is saved first. If it is at neither of these paths, the
      // person has moved it in the meantime, and it stays there.
      movedFrom: [path, inFolder],
      ...(page.filepath !== inFolder && { unlessEditedSince: compared?.pages.get(path)?.updatedAt }),
    }))
  })
  const images = (await Images.list(vaultId)).flatMap(image => movedImage(image, newPath, folderIds, sep))

  if (folders.length) await Projects.saveBulk(vaultId, folders, fromDevice)
  if (images.length) await Images.saveBulk(vaultId, images, fromDevice)
  if (pages.length) await Documents.saveBulk(vaultId, pages, fromDevice)
  if (archived.length) await Projects.deleteBulk(vaultId, archived, { writeToDevice: false })
}

/**
 * Where a path leads after moves that happened one after the other. Example: "F" became "G", and then "G/a.md" became
 * "c.md". So "F/a.md" is now "c.md".
 */
export function followMoves(path: string, moves: Move[], sep: Separator): string {
  let current = path
  for (const [from, { filepath: to }] of moves) {
    if (current === from || current.startsWith(from + sep)) current = to + current.slice(from.length)
  }
  return current
}

/**
 * Where a path leads after moves that were found all at once: the move of the file itself counts, else that of the
 * nearest folder around it.
 */
export function findNewPath(path: string, moves: Map<string, FolderEntry>, sep: Separator): string {
  for (let folder = path; folder; folder = folderOf(folder, sep)) {
    const move = moves.get(folder)
    if (move) return move.filepath + path.slice(folder.length)
  }
  return path
}

/** The path that a page has when only the folders around it have moved. */
function pathWithFolder(
  path: string,
  newPath: (path: string) => string,
  { folders }: StoredFiles,
  sep: Separator,
): string {
  for (let folder = folderOf(path, sep); folder; folder = folderOf(folder, sep)) {
    if (folders.has(folder)) return newPath(folder) + path.slice(folder.length)
  }
  return path
}

type Changes<Row> = (Partial<Row> & { id: string })[]

function movedFolder(
  path: string,
  filepath: string,
  { folders }: StoredFiles,
  folderIds: Map<string, string>,
  sep: Separator,
): Changes<Folder> {
  const folder = folders.get(path)
  if (!folder || path === filepath) return []
  const parentId = folderIds.get(folderOf(filepath, sep)) ?? null
  const name = lastSegment(filepath, sep)
  return [{ id: folder.id, filepath, parentId, ...(name !== lastSegment(path, sep) && { name }) }]
}

function movedPage(
  path: string,
  filepath: string,
  { pages }: StoredFiles,
  folderIds: Map<string, string>,
  sep: Separator,
  listed: ReadonlySet<string>,
): Changes<StoredDocument> {
  const page = pages.get(path)
  if (!page || path === filepath) return []
  const folder = folderOf(filepath, sep)
  const archived = isInArchive(filepath)
  const fileName = lastSegment(filepath, sep)
  const title = withoutPageEnding(fileName)
  const formerName = lastSegment(path, sep)
  // Another device has given way to a page of the same name.
  const isNumbered = isNumberedName(title, withoutPageEnding(formerName)) && listed.has(folder + sep + formerName)
  return [
    {
      id: page.id,
      filepath,
      // From the archive it goes back to where it was.
      projectId: folderIds.get(archived ? folderOf(path, sep) : folder) ?? null,
      archived,
      dailyDoc: dayOfFile(title, lastSegment(folder, sep)),
      // A title can have signs that a file's name cannot have, such as a slash. So it changes only when the file was
      // renamed.
      ...(fileName !== formerName && !isNumbered && { title }),
    },
  ]
}

function movedImage(
  { id, filepath }: Image,
  newPath: (path: string) => string,
  folderIds: Map<string, string>,
  sep: Separator,
): Changes<Image> {
  const path = filepath && newPath(filepath)
  return path && path !== filepath ? [{ id, filepath: path, folderId: folderIds.get(folderOf(path, sep)) ?? null }] : []
}
