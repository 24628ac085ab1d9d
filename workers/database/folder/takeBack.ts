import { FileType } from '@/shared/constants'
import { isInsideFolder, type FolderEntry } from '@/shared/vaultFolder'
import { isFileOf } from '../base/sameRecord'
import { readMerged } from '../sync/protocol/cloudStates'
import type { ImportTools } from './ImportTools'
import { readPages } from './readPages'
import type { StoredFiles } from './StoredFiles'

/**
 * Another sync program can bring back a file to where it lay before its page was moved here, and leave it there: somebody
 * had just changed it on the other device. It is no new page. What is new in it comes into the page, and the file goes, as
 * do a picture that is there again and their folder. Answers the other entries.
 */
export async function takeBack(
  tools: ImportTools,
  entries: FolderEntry[],
  { pages, folders }: StoredFiles,
): Promise<FolderEntry[]> {
  const { context, vault, loader } = tools
  const database = context.$deviceService.vaultDatabases.require(vault.id)
  const found = entries.flatMap(entry => {
    const isNew = entry.isFile && !pages.has(entry.filepath)
    const id = isNew && database.waitingFiles.holderOfReturned(entry.filepath)
    return id ? [[entry, id] as const] : []
  })
  if (found.length === 0) return entries
  const ids = found.map(([, id]) => id)
  const tables = await Promise.all(['documents', 'images'].map(table => readMerged(database, table, ids)))
  const mergedInto = new Map(tables.flatMap(ofTable => [...ofTable]))
  const returned = new Map(found.map(([entry, id]) => [entry, mergedInto.get(id) ?? id]))

  const gone = [...(await takeBackPages(tools, returned)), ...(await findPictures(tools, returned))]
  for (const { filepath } of gone)
    await context.invoke('deviceService', 'entity:delete', { vaultId: vault.id, filepath })

  const { sep } = context.$config
  const left = entries.filter(entry => !gone.includes(entry))
  const isEmptied = ({ filepath, isDirectory }: FolderEntry) =>
    isDirectory &&
    !folders.has(filepath) &&
    gone.some(file => isInsideFolder(file.filepath, filepath, sep)) &&
    !left.some(file => file.isFile && isInsideFolder(file.filepath, filepath, sep))
  for (const { filepath } of left.filter(isEmptied)) {
    // What else lies in a directory stays, and the directory with it.
    await context.invoke('deviceService', 'project:delete', { vaultId: vault.id, filepath, files: [] })
    if (!(await loader.exists(filepath))) gone.push(...left.filter(entry => entry.filepath === filepath))
  }
  return left.filter(entry => !gone.includes(entry))
}

async function takeBackPages(tools: ImportTools, returned: ReadonlyMap<FolderEntry, string>): Promise<FolderEntry[]> {
  const { context, vault, loader } = tools
  const { Documents, vaultDatabases } = context.$deviceService
  const { pathHistory } = vaultDatabases.require(vault.id)
  const files = [...returned.keys()].filter(({ filetype }) => filetype === FileType.MARKDOWN)
  const read = await readPages(
    tools,
    files.map(entry => ({ entry, id: entry.id, parentId: null })),
  )
  const holders = new Map((await Documents.listByIds(vault.id, [...returned.values()])).map(page => [page.id, page]))
  const gone: FolderEntry[] = []
  for (const { page, file } of read) {
    const holder = holders.get(returned.get(page.entry)!)
    if (!holder?.filepath || isNamesake(holder.filepath, page.entry)) continue
    const updatedAt = Date.parse(file.metadata.updatedAt ?? '')
    const brought = { text: file.content, holderId: pathHistory.holderAt(updatedAt) }
    if (isFileOf(holder, brought, 'formerPath') !== 'same' || !(await loader.isFile(holder.filepath))) continue
    await Documents.keepReplaced(holder, { text: file.content, updatedAt })
    gone.push(page.entry)
  }
  return gone
}

/** Whether the record still has this name. Then it has only left the place to another one: "Trip.md" for "Trip 1.md". */
function isNamesake(path: string, { filepath }: FolderEntry): boolean {
  const [name, other] = [path, filepath].map(file => file.replace(/( \d+)?(\.[^.]*)?$/, ''))
  return name === other
}

/** Those whose images have the same file elsewhere. */
async function findPictures(
  { context, vault, loader }: ImportTools,
  returned: ReadonlyMap<FolderEntry, string>,
): Promise<FolderEntry[]> {
  const { Images } = context.$deviceService
  const files = [...returned].filter(([{ filetype }]) => filetype === FileType.ATTACHMENT)
  const images = new Map((await Images.listByIds(vault.id, [...returned.values()])).map(image => [image.id, image]))
  const paths = files.map(([{ filepath }]) => filepath)
  const shown = new Set((await Images.listByFilepath(vault.id, paths)).map(({ filepath }) => filepath))
  const gone: FolderEntry[] = []
  for (const [entry, id] of files) {
    const path = images.get(id)?.filepath
    if (!path || shown.has(entry.filepath) || isNamesake(path, entry)) continue
    const [bytes, ownBytes] = await Promise.all([entry.filepath, path].map(file => loader.readAttachment(file)))
    if (bytes && bytes === ownBytes) gone.push(entry)
  }
  return gone
}
