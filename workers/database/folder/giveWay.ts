import { FileType } from '@/shared/constants'
import type { StoredDocument } from '@/shared/records'
import { folderOf, wasBrought, type FolderEntry } from '@/shared/vaultFolder'
import { idsOf } from '../base/Fields'
import { isFileOf, UNTIL_KNOWN } from '../base/sameRecord'
import { fromDevice } from '../base/saveOptions'
import type { ImportTools } from './ImportTools'
import { readPages } from './readPages'
import type { StoredFiles } from './StoredFiles'

/**
 * Two devices can give two pages one name before they hear of each other. Another sync program then puts the file of the one
 * in place of the other's. The page here keeps its text, and goes to the next free name.
 *
 * That it is another page, the time of its file tells as soon as the page has come from the cloud. If none comes, the text
 * tells. Answers the paths at which that is still open, and whether a page here was moved.
 */
export async function giveWay(
  tools: ImportTools,
  entries: readonly FolderEntry[],
  { pages }: StoredFiles,
): Promise<{ open: Set<string>; hasMoved: boolean }> {
  const { context, vault } = tools
  const result = { open: new Set<string>(), hasMoved: false }
  if (vault.type !== 'remote') return result
  const { Documents, vaultDatabases } = context.$deviceService
  const { pathHistory, waitingFiles } = vaultDatabases.require(vault.id)
  await pathHistory.ready()
  const replaced = entries.flatMap(entry => {
    const page = pages.get(entry.filepath)
    const isChanged = page && entry.filetype === FileType.MARKDOWN && entry.updatedAt !== page.updatedAt
    const holderId = pathHistory.holderAt(Date.parse(entry.updatedAt ?? ''))
    return isChanged && wasBrought(entry) && holderId !== page.id ? [{ entry, id: page.id, parentId: null }] : []
  })
  if (replaced.length === 0) return result

  const stored = new Map((await Documents.listByIds(vault.id, idsOf(replaced))).map(page => [page.id, page]))
  const isNew = ({ id, createdAt = '', dailyDoc, archived }: StoredDocument) =>
    !dailyDoc && !archived && (Date.now() - Date.parse(createdAt) < UNTIL_KNOWN || pathHistory.hasMoved(id))
  const files = await readPages(
    tools,
    replaced.filter(({ id }) => stored.has(id) && isNew(stored.get(id)!)),
  )
  for (const { page, file } of files) {
    const [{ entry }, own] = [page, stored.get(page.id)!]
    if (isFileOf(own, { text: file.content }, 'path') === 'same') continue
    const time = Date.parse(entry.updatedAt ?? '')
    const isOpen = !pathHistory.knows(time) && waitingFiles.awaits(entry)
    if (isOpen) result.open.add(entry.filepath)
    else await moveAway(tools, own, entry, entries)
    result.hasMoved ||= !isOpen
  }
  return result
}

/** The other program may have brought the page's own file as well, which has another name on the other device. */
async function moveAway(
  { context, vault }: ImportTools,
  page: StoredDocument,
  entry: FolderEntry,
  entries: readonly FolderEntry[],
): Promise<void> {
  const { Documents, vaultDatabases } = context.$deviceService
  const { sep } = context.$config
  const paths = Documents.paths(vault.id) ?? undefined
  const isOwn = ({ filepath, updatedAt }: FolderEntry) => updatedAt === page.updatedAt && !paths?.has(filepath)
  const ownFile = entries.find(isOwn)
  const base = Documents.makePathBase(page, folderOf(entry.filepath, sep), { vaultPath: vault.filepath ?? '', sep })
  const filepath = ownFile?.filepath ?? (await Documents.getAvailableFilepath(base, [], paths))
  // By its time the file is known as that of another page, and stays where it is.
  vaultDatabases.require(vault.id).pathHistory.expect(Documents.tableName, [entry])
  const change = { id: page.id, filepath, movedFrom: [entry.filepath] }
  await Documents.saveBulk(vault.id, [change], ownFile ? fromDevice : { updatedAt: false })
  await Documents.files.settle(vault.id, [page.id])
}
