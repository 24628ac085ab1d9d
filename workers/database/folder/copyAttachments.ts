import { pathCandidates, ReservedPaths, type FileCopy, type FolderEntry } from '@/shared/vaultFolder'
import type { ImportTools } from './ImportTools'
import { reasonOf } from './skipReasons'

/** Copies media files to the folders that now hold their pages. Answers the new path of each by its old one. */
export async function copyAttachments(
  tools: ImportTools,
  attachments: FolderEntry[],
  newFolders: Map<string, string>,
): Promise<Map<string, string>> {
  const { vault, loader, reporter } = tools
  if (!vault.filepath || !attachments.length) return new Map()

  const reserved = new ReservedPaths()
  const pairs: FileCopy[] = []
  for (const entry of attachments) {
    const folder = newFolders.get(entry.dir) ?? vault.filepath
    pairs.push({ from: entry.filepath, to: await findFreePath(tools, reserved, folder, entry) })
  }

  const outcomes = await loader.copy(pairs)
  const copied = pairs.filter((_pair, index) => !outcomes[index]?.failure)
  for (const [index, { id, filepath }] of attachments.entries()) {
    const failure = outcomes[index]?.failure
    if (failure) reporter.skip({ id, filepath, reason: reasonOf(failure) })
  }
  return new Map(copied.map(({ from, to }) => [from, to]))
}

async function findFreePath(
  { context, loader }: ImportTools,
  reserved: ReservedPaths,
  folder: string,
  { name, ext }: FolderEntry,
): Promise<string> {
  const { sep } = context.$config
  for (const path of pathCandidates(folder + sep + name, ext, sep)) {
    if (!reserved.has(path) && !(await loader.exists(path)) && reserved.reserve(path)) return path
  }
  throw new Error('There is always another number')
}
