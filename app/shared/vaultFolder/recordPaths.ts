import type { CalendarEvent, Document, Folder, Image } from '../records'
import { pathCandidates, safeFileName } from './fileNames'
import { folderOf, type Separator } from './paths'
import { EVENTS_FOLDER, MY_DAY_FOLDER, TRASH_FOLDER } from './specialNames'

/** Where the vault lies and how its system writes paths. */
export interface VaultLocation {
  vaultPath: string
  sep: Separator
}

type PageNaming = Pick<Document, 'title' | 'dailyDoc' | 'archived'>
type FolderNaming = Pick<Folder, 'name' | 'type'>
type Numbered = Pick<Document, 'fileNumber'>

/** A page's path without extension. `folderPath` is the path of the folder that holds the page, if it has one. */
export function pagePathBase(
  page: Partial<PageNaming>,
  folderPath: string | null | undefined,
  location: VaultLocation,
): string {
  const { vaultPath, sep } = location
  if (page.dailyDoc) return [vaultPath, MY_DAY_FOLDER, safeFileName(page.dailyDoc, 'Untitled')].join(sep)

  const folder = page.archived ? vaultPath + sep + TRASH_FOLDER : folderPath || vaultPath
  return folder + sep + safeFileName(page.title, 'Untitled')
}

export function folderPathBase(
  folder: Partial<FolderNaming>,
  parentPath: string | null | undefined,
  location: VaultLocation,
): string {
  const unnamed = folder.type === 'project' ? 'New Project' : 'New Folder'
  return (parentPath || location.vaultPath) + location.sep + safeFileName(folder.name, unnamed)
}

/** The path that a page has on other devices, as its record tells it: "Work/Trip 1.md". */
export function pagePathOf(page: Partial<PageNaming & Numbered>, folder: string, location: VaultLocation): string {
  return pathCandidates(pagePathBase(page, folder, location), '.md', location.sep, page.fileNumber).next().value
}

export function folderPathOf(
  folder: Partial<FolderNaming & Numbered>,
  parent: string,
  location: VaultLocation,
): string {
  return pathCandidates(folderPathBase(folder, parent, location), '', location.sep, folder.fileNumber).next().value
}

/** Only events of the built-in calendar have a file. */
export function eventPathBase(event: Pick<CalendarEvent, 'summary'>, location: VaultLocation): string {
  return [location.vaultPath, EVENTS_FOLDER, safeFileName(event.summary, 'untitled')].join(location.sep)
}

/** An attachment lies beside the file of its page. */
export function attachmentPathBase(
  attachment: Pick<Image, 'name' | 'ext'>,
  pagePath: string | null | undefined,
  location: VaultLocation,
): string {
  const { name, ext } = attachment
  const folder = pagePath ? folderOf(pagePath, location.sep) : location.vaultPath
  const ownName = ext && name.endsWith(`.${ext}`) ? name.slice(0, -ext.length - 1) : name
  return folder + location.sep + safeFileName(ownName, 'Untitled')
}
