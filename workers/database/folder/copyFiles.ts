import { partition } from 'lodash-es'
import { createId } from '@/shared/createId'
import { listReferences, plainPath } from '@/shared/pageHtml/patterns'
import type { Image, StoredDocument } from '@/shared/records'
import { isInsideFolder, lastSegment, type FolderEntry } from '@/shared/vaultFolder'
import type { Fields } from '../base/BaseIndexedDB'
import { copyAttachments } from './copyAttachments'
import { CopiedLinks } from './CopiedLinks'
import { CopiedTasks } from './CopiedTasks'
import { isIgnoredFolder } from './DeviceLoader'
import { findChanges, type FolderFile, type PageFile } from './findChanges'
import { indexAttachments, toFolderRecord } from './importFolders'
import { indexPages } from './importPages'
import type { ImportTools } from './ImportTools'
import { keepOnePageADay } from './keepOnePageADay'
import { makeChunks } from './Lanes'
import { convertTexts, readPages, toRecord } from './readPages'
import { fromDevice, fromImporter } from '../base/saveOptions'
import { LINK, reasonOf, UNSUPPORTED } from './skipReasons'
import { StoredFiles } from './StoredFiles'

const ORDER_STEP = 500

/**
 * Copies files and folders that the user chose into the vault, or into one of its folders, and makes records of them.
 * Nothing there is replaced.
 */
export async function copyFiles(tools: ImportTools, paths: string[], folderId: string | null = null): Promise<void> {
  const chosen = (await Promise.all(paths.map(path => listChosen(tools, path)))).flat()
  // These records are made here, and get files of their own. An id of the listing would say that they began as files.
  const entries = chosen.map(entry => ({ ...entry, id: crypto.randomUUID() }))
  const found = findChanges(entries, new StoredFiles())
  const { unreadable } = found
  // Pictures alone would stand nowhere. Only a page or a folder takes them along.
  const isAlone = !found.pages.length && !found.folders.length
  const attachments = isAlone ? [] : found.attachments
  const unsupported = isAlone ? [...found.attachments, ...found.unsupported] : found.unsupported
  let last = await lastOrderIn(tools, folderId)
  const inFolder = <File extends FolderFile | PageFile>(file: File): File =>
    file.parentId ? file : { ...file, parentId: folderId, entry: { ...file.entry, order: (last += ORDER_STEP) } }
  const [folders, pages] = [found.folders.map(inFolder), found.pages.map(inFolder)]
  for (const { id, filepath, failure } of unreadable) tools.reporter.skip({ id, filepath, reason: reasonOf(failure) })
  for (const { id, filepath } of tools.loader.links.values()) tools.reporter.skip({ id, filepath, reason: LINK })
  // A vault without a folder keeps only the images that its pages show.
  const copied = tools.vault.filepath ? attachments.length : 0
  tools.reporter.increaseTotal(pages.length + copied)

  const newFolders = await copyFolders(tools, folders, folderId)
  // The texts name other files by the paths that these had before they were copied, so the converters need those.
  await indexAttachments(tools, attachments)
  await indexPages(tools, pages)
  const copies = await copyAttachments(tools, attachments, newFolders)
  tools.reporter.progress(copied)

  const nameOf = (path: string) => lastSegment(path, tools.context.$config.sep)
  const isAsItWas = [...newFolders, ...copies].every(([from, to]) => nameOf(from) === nameOf(to))
  const copiedTasks = new CopiedTasks(tools)
  const copiedLinks = await CopiedLinks.begin(tools)
  // Such a file, for example a PDF, is copied along with the pages.
  const linkedNames = new Set<string>()
  for (const chunk of makeChunks(pages, tools.batchSize)) {
    const read = await readPages(tools, chunk)
    const { html, images } = await convertTexts(tools, read)
    copiedLinks.addImages(images)
    await saveImages(tools, images, copies)
    const contents = await copiedTasks.separate(read, html)
    const records = read.map((page, index) => toRecord(tools, page, contents[index] ?? ''))
    await savePages(tools, records)
    copiedLinks.add(read, contents)
    for (const { content, yamlHeader } of records) {
      for (const reference of listReferences({ content, yamlHeader }))
        linkedNames.add(lastSegment(plainPath(reference), '/'))
    }
    tools.reporter.progress(chunk.length)
  }
  await copiedLinks.renew(isAsItWas)

  const isLinked = ({ filepath }: FolderEntry) => Boolean(tools.vault.filepath) && linkedNames.has(nameOf(filepath))
  const [linked, others] = partition(unsupported, isLinked)
  await copyAttachments(tools, linked, newFolders)
  for (const { id, filepath } of others) tools.reporter.skip({ id, filepath, reason: UNSUPPORTED })

  const sources = [...attachments, ...pages.map(({ entry }) => entry)]
  await leaveSources(tools, sources, copies)
}

/** Behind it is the place of what comes into the folder. Without an order, it would stand elsewhere after each change. */
async function lastOrderIn({ context, vault }: ImportTools, folderId: string | null): Promise<number> {
  const { Documents, Projects } = context.$deviceService
  const pages = (await Documents.table(vault.id).list()).filter(({ projectId }) => (projectId ?? null) === folderId)
  const folders = (await Projects.table(vault.id).list()).filter(({ parentId }) => (parentId ?? null) === folderId)
  const orders = [...pages, ...folders].map(({ order }) => order ?? 0)
  return Math.max(orders.length * ORDER_STEP, ...orders)
}

/**
 * From now on the converters know the copies, and no longer the files from which they were made. Other files may lie
 * there when the person imports from the same place again.
 */
async function leaveSources(tools: ImportTools, sources: FolderEntry[], copies: Map<string, string>): Promise<void> {
  const { context, vault } = tools
  const filepaths = sources.map(({ filepath }) => filepath).filter(path => !isInVault(tools, path))
  await context.invoke('utils', 'utils forget paths', { vaultId: vault.id, filepaths })
  const copied = sources.filter(({ filepath }) => copies.has(filepath))
  await indexAttachments(
    tools,
    copied.map(entry => ({ ...entry, id: createId(), filepath: copies.get(entry.filepath)! })),
  )
}

async function listChosen({ loader }: ImportTools, path: string): Promise<FolderEntry[]> {
  const entry = await loader.parseFilepath(path)
  if (!entry) return []
  const contents = entry.isDirectory ? ((await loader.listDir(path)) ?? []) : []
  return isIgnoredFolder(entry) ? contents : [entry, ...contents]
}

/**
 * Parents first, since a folder's path is made from that of its parent. Answers the new path of each folder by its old
 * one.
 */
async function copyFolders(
  { context, vault }: ImportTools,
  folders: FolderFile[],
  folderId: string | null,
): Promise<Map<string, string>> {
  const newPaths = new Map<string, string>()
  const oldPaths = new Map(folders.map(({ id, entry }) => [id, entry.filepath]))
  for (let level = childrenOf([folderId], folders); level.length;) {
    const saved = await context.$deviceService.Projects.saveBulk(vault.id, level.map(toFolderRecord), fromImporter)
    for (const { id, filepath } of saved) if (filepath) newPaths.set(oldPaths.get(id) ?? '', filepath)
    level = childrenOf(
      level.map(({ id }) => id),
      folders,
    )
  }
  return newPaths
}

function childrenOf(parentIds: (string | null)[], folders: FolderFile[]): FolderFile[] {
  const parents = new Set(parentIds)
  return folders.filter(({ parentId }) => parents.has(parentId))
}

async function saveImages(tools: ImportTools, images: Image[], copies: Map<string, string>): Promise<void> {
  if (!images.length) return
  const { context, vault, loader } = tools
  const { Images } = context.$deviceService
  const placed: Image[] = []
  const others: Image[] = []
  for (const image of images) {
    const path = image.filepath ?? ''
    const filepath = copies.get(path) ?? (isInVault(tools, path) ? path : null)
    if (filepath) placed.push({ ...image, filepath })
    else others.push({ ...image, filepath, isOnDisk: false, data: await loader.readAttachment(path) })
  }
  await Images.saveBulk(vault.id, placed, fromDevice)
  // These have no file in the vault. A vault without a folder keeps their bytes in its database, one with a folder
  // writes them into new files.
  await Images.saveBulk(vault.id, others, fromImporter)
}

function isInVault({ context, vault }: ImportTools, path: string): boolean {
  return Boolean(vault.filepath) && isInsideFolder(path, vault.filepath!, context.$config.sep)
}

/** Saves the pages without their old paths, so that the repository finds a free one for each. */
async function savePages(tools: ImportTools, records: Fields<StoredDocument>[]): Promise<void> {
  await keepOnePageADay(tools, records)
  const pages = records.map(({ filepath: _filepath, ...page }) => page)
  await tools.context.$deviceService.Documents.saveBulk(tools.vault.id, pages, fromImporter)
}
