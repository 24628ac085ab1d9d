/*
 * Answers the worker's file operations from a map of paths and texts. The method answer finds an
 * operation by its name, and what writes or deletes goes through attempt, which waits for the
 * pause, gives back the failure if one is set, and only then does the work. Folders are not
 * stored: one is there as long as the path of a file lies in it. A disk can be handed from one
 * window to the next, which then finds the same files.
 */
import type {
  AttachmentMove,
  AttachmentWrite,
  FileFailure,
  FileOutcome,
  FolderEntry,
  VaultFileChange,
  VaultFileWrite,
} from '@/shared/vaultFolder'

/** The vault folders as the host keeps them, in memory. */
export class TestDisk {
  /** Markdown by path. */
  readonly files = new Map<string, string>()
  /**
   * Deleted files by their former path. A later one from the same path replaces the earlier.
   */
  readonly trash = new Map<string, string>()
  /** Refuses every write. */
  failure: FileFailure | undefined
  /** Holds every write back. */
  pause: Promise<void> = Promise.resolve()

  /**
   * Reads neither wait for the pause nor report the failure. Only 'vault:exists' looks at it. In
   * the recursive listing, '/vaults/a' splits into 3 parts and gets null, while '/vaults/a/Plan'
   * splits into 4 and gets its files.
   */
  answer(operation: string, payload: never): unknown {
    const operations: Record<string, (payload: never) => unknown> = {
      'vault:listMissing': () => [],
      'vault:exists': () => this.failure?.code !== 'unavailable',
      'entity:exists': ({ filepath }: { filepath: string }) => this.files.has(filepath),
      'entity:existsBatch': (paths: string[]) => paths.map(path => this.files.has(path)),
      'entity:read': ({ filepath }: { filepath: string }) => ({
        filepath,
        ...{ content: this.files.get(filepath) ?? '', metadata: {} },
      }),
      'entity:create': (file: VaultFileWrite) => this.write(file),
      'entity:createBatch': ({ entities }: { entities: VaultFileWrite[] }) =>
        Promise.all(entities.map(file => this.write(file))),
      'entity:update': (change: VaultFileChange) => this.update(change),
      'entity:updateBatch': (changes: VaultFileChange[]) => Promise.all(changes.map(change => this.update(change))),
      'entity:moveBatch': (moves: unknown[]) => moves.map(() => false),
      'entity:delete': ({ filepath }: { filepath: string }) => this.attempt(filepath, () => this.toTrash(filepath)),
      'project:create': ({ filepath }: { filepath: string }) => this.attempt(filepath, () => {}),
      'project:createBatch': (folders: { filepath: string }[]) =>
        Promise.all(folders.map(({ filepath }) => this.attempt(filepath, () => {}))),
      'project:update': ({ mods, oldObj }: { mods: { filepath: string }; oldObj: { filepath: string } }) =>
        this.attempt(mods.filepath, () => this.moveFolder(oldObj.filepath, mods.filepath)),
      'project:delete': ({ filepath, files }: { filepath: string; files: string[] }) =>
        this.attempt(filepath, () => files.forEach(path => this.toTrash(path))),
      'project:listStaying': ({ filepath, files }: { filepath: string; files: string[] }) =>
        this.inFolder(filepath).flatMap(([path]) => (files.includes(path) ? [] : path)),
      'project:isDir': (folder: string) => this.inFolder(folder).length > 0,
      // Of the vault as a whole nothing is told, so no test is disturbed by an import.
      'project:listRecursive': ({ filepath }: { filepath: string }) =>
        filepath.split('/').length > 3 ? this.inFolder(filepath).map(([path]) => toEntry(path)) : null,
      'attachment:create': ({ filepath, content }: AttachmentWrite) =>
        this.attempt(filepath, () => this.files.set(filepath, String(content))),
      'attachment:move': ({ from, to }: AttachmentMove) => this.attempt(to, () => this.move(from, to)),
      'attachment:delete': ({ filepath }: { filepath: string }) => this.attempt(filepath, () => this.toTrash(filepath)),
      'image:read': (filepath: string) => this.files.get(filepath) ?? null,
    }
    // An unknown operation is answered with null, not with an error.
    return operations[operation]?.(payload) ?? null
  }

  /**
   * The move comes first, so that a change without content finds the old text under the new path.
   * Going from '/v/a.md' to '/v/b.md' with no content, b.md ends up with the text of a.md.
   */
  private update({ mods, oldObj }: VaultFileChange): Promise<FileOutcome> {
    return this.attempt(mods.filepath, () => {
      if (oldObj.filepath) this.move(oldObj.filepath, mods.filepath!)
      this.files.set(mods.filepath!, mods.content ?? this.files.get(mods.filepath!) ?? '')
    })
  }

  /**
   * A missing source is passed over, and a file at the target is overwritten.
   */
  private move(from: string, to: string): void {
    const content = this.files.get(from)
    if (content === undefined || from === to) return
    this.files.delete(from)
    this.files.set(to, content)
  }

  /**
   * The list is a copy, so moving files does not disturb the loop. From '/v/a' to '/v/b', the file
   * '/v/a/x.md' keeps its end '/x.md' and becomes '/v/b/x.md'.
   */
  private moveFolder(from: string, to: string): void {
    for (const [path] of this.inFolder(from)) this.move(path, to + path.slice(from.length))
  }

  /**
   * The text has to be read before the deletion. An unknown path leaves the trash as it is, while
   * an empty file does get there.
   */
  private toTrash(path: string): void {
    const text = this.files.get(path)
    if (this.files.delete(path)) this.trash.set(path, text!)
  }

  /**
   * The slash keeps '/v/Plan' from taking in '/v/Plans/a.md'. Files in deeper folders are
   * included.
   */
  private inFolder(folder: string): [path: string, content: string][] {
    return [...this.files].filter(([path]) => path.startsWith(`${folder}/`))
  }

  private write({ filepath, content }: VaultFileWrite): Promise<FileOutcome> {
    return this.attempt(filepath, () => this.files.set(filepath!, content ?? ''))
  }

  /**
   * The failure is read after the pause, so it can still be set while writes are held back. It is
   * returned, not thrown, so the other files of a batch get their own outcome. Without a path
   * nothing is done, and no failure is reported.
   */
  private async attempt(filepath: string | null | undefined, work: () => void): Promise<FileOutcome> {
    await this.pause
    if (this.failure) return { filepath: filepath ?? '', failure: this.failure }
    if (filepath) work()
    return { filepath: filepath ?? '' }
  }
}

/**
 * The last dot starts the extension: '/v/Plan.v2.md' gives the folder '/v', the name 'Plan.v2' and
 * '.md'. The path must contain a slash, or there is no match to take apart.
 */
function toEntry(filepath: string): Partial<FolderEntry> {
  const [, dir, name, ext] = /^(.*)\/([^/]*?)(\.[^./]*)?$/.exec(filepath)!
  return { filepath, dir, name, ext: ext ?? '', isFile: true, isDirectory: false }
}
