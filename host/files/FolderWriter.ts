import { lstatSync } from 'node:fs'
import { lstat, readdir, rmdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { isRecord } from '@/shared/isRecord'
import { FOLDER_CONFIG_FILE, type FileOutcome, type FolderWrite } from '@/shared/vaultFolder'
import { editHeader } from './editHeader'
import { FileError, isMissing, outcomeOf } from './FileError'
import { serializeEntity, type Mapping } from './frontMatter'
import { exchangeFiles, moveEntry } from './moveFile'
import { readStoredFile } from './readVaultFile'
import { createFolders, getTimestamps, lstatIfThere, refuseIfMoved, replaceFile } from './replaceFile'
import type { VaultFolder, VaultFolders } from './VaultFolders'

/** Makes, moves and configures the folders of a vault. */
export class FolderWriter {
  constructor(private readonly folders: VaultFolders) {}

  create(folder: FolderWrite): Promise<FileOutcome> {
    return this.inVault(folder, async (vault, path) => {
      await createFolders(vault, path, getTimestamps(folder))
      if (folder.type === 'project') await writeConfig(vault, path, folder.properties ?? {})
    })
  }

  async createBatch(folders: FolderWrite[]): Promise<FileOutcome[]> {
    return Promise.all(folders.map(folder => this.create(folder)))
  }

  update({ mods, oldObj }: { mods: FolderWrite; oldObj: FolderWrite }): Promise<FileOutcome> {
    const folder = { ...oldObj, filepath: mods.filepath ?? oldObj.filepath }
    return this.inVault(folder, async (vault, path) => {
      const oldPath = oldObj.filepath
      if (!oldPath) return
      await this.folders.forWriting(oldPath, vault.id)
      if (oldPath !== path) await moveFolder(vault, oldPath, path)
      else if (vault.presence.isBlank) await createFolders(vault, path)
      if ('properties' in mods) await writeConfig(vault, path, customMerge(oldObj.properties, mods.properties))
    })
  }

  private inVault(
    { filepath, vaultId }: FolderWrite,
    work: (vault: VaultFolder, path: string) => Promise<void>,
  ): Promise<FileOutcome> {
    if (!filepath) return Promise.resolve({ filepath: '' })
    return outcomeOf(filepath, async () => {
      const vault = await this.folders.forWriting(filepath, vaultId)
      return vault.inTurn(() => work(vault, filepath))
    })
  }
}

/**
 * With all that lies in it. A folder that is gone is made anew, for the pages that are still to come. A file that others
 * have put in its place is none of ours.
 */
async function moveFolder(vault: VaultFolder, from: string, to: string): Promise<void> {
  if (!(await lstatIfThere(from))?.isDirectory()) {
    refuseIfMoved(vault, from)
    return createFolders(vault, to)
  }
  await createFolders(vault, dirname(to))
  if (await isOtherFolder(from, to)) return mergeFolders(vault, from, to)
  moveEntry(vault, from, to)
  vault.register.registerFileWrite(to, lstatSync(to))
}

/** Where the system ignores case, a new spelling leads to the folder itself. */
async function isOtherFolder(from: string, to: string): Promise<boolean> {
  const [known, there] = await Promise.all([lstat(from), lstat(to).catch(() => null)])
  return there !== null && there.isDirectory() && there.ino !== known.ino
}

/**
 * A page can have been written to the new place already, or another program has brought an earlier text of it there. The
 * later file counts, and the other one stays behind.
 */
async function mergeFolders(vault: VaultFolder, from: string, to: string): Promise<void> {
  for (const name of await readdir(from)) {
    const [source, target] = [join(from, name), join(to, name)]
    const there = lstatSync(target, { throwIfNoEntry: false })
    if (!there) moveEntry(vault, source, target)
    else if (await isOtherFolder(source, target)) await mergeFolders(vault, source, target)
    else if (there.isFile() && there.mtimeMs < lstatSync(source).mtimeMs) exchangeFiles(vault, source, target)
  }
  if ((await readdir(from)).length === 0) await rmdir(from)
}

async function writeConfig(vault: VaultFolder, folder: string, properties: Mapping): Promise<void> {
  // This one path is joined with "/" on every system.
  const path = `${folder}/${FOLDER_CONFIG_FILE}`
  const file = await readStoredFile(path).catch((error: unknown) => {
    if (isMissing(error)) return { header: '' }
    // A link, or another encoding: it stays as it is, and must not hold up the pages that wait for their folder.
    if (error instanceof FileError) return null
    throw error
  })
  if (!file) return
  await replaceFile(vault, path, serializeEntity(editHeader(file.header, properties), ''))
}

/** Nested mappings are merged key by key; every other value, lists included, is replaced by the later one. */
function customMerge(...mappings: (Mapping | null | undefined)[]): Mapping {
  const merged = new Map<string, unknown>()
  for (const mapping of mappings) {
    for (const [key, value] of Object.entries(mapping ?? {})) {
      const before = merged.get(key)
      if (value !== undefined) merged.set(key, isRecord(before) && isRecord(value) ? customMerge(before, value) : value)
    }
  }
  return Object.fromEntries(merged)
}
