import type { FileFailure, FileOutcome, VaultFileChange, VaultFileWrite } from '@/shared/vaultFolder'

/** The vault folders as the host keeps them, in memory. */
export class TestDisk {
  /** Markdown by path. */
  readonly files = new Map<string, string>()
  readonly trash: string[] = []
  /** Refuses every write. */
  failure: FileFailure | undefined
  /** Holds every write back. */
  pause: Promise<void> = Promise.resolve()

  answer(operation: string, payload: never): unknown {
    const operations: Record<string, (payload: never) => unknown> = {
      'vault:exists': () => this.failure?.code !== 'unavailable',
      'entity:exists': ({ filepath }: { filepath: string }) => this.files.has(filepath),
      'entity:create': (file: VaultFileWrite) => this.write(file),
      'entity:createBatch': ({ entities }: { entities: VaultFileWrite[] }) =>
        Promise.all(entities.map(file => this.write(file))),
      'entity:update': (change: VaultFileChange) => this.update(change),
      'entity:delete': ({ filepath }: { filepath: string }) =>
        this.attempt(filepath, () => {
          if (this.files.delete(filepath)) this.trash.push(filepath)
        }),
      'project:create': ({ filepath }: { filepath: string }) => this.attempt(filepath, () => {}),
      'project:createBatch': (folders: { filepath: string }[]) =>
        Promise.all(folders.map(({ filepath }) => this.attempt(filepath, () => {}))),
      'project:update': ({ mods, oldObj }: { mods: { filepath: string }; oldObj: { filepath: string } }) =>
        this.attempt(mods.filepath, () => this.moveFolder(oldObj.filepath, mods.filepath)),
      'project:delete': ({ filepath }: { filepath: string }) =>
        this.attempt(filepath, () => this.trashFolder(filepath)),
      'project:listRecursive': () => null,
    }
    return operations[operation]?.(payload) ?? null
  }

  private update({ mods, oldObj }: VaultFileChange): Promise<FileOutcome> {
    return this.attempt(mods.filepath, () => {
      if (oldObj.filepath && oldObj.filepath !== mods.filepath) this.files.delete(oldObj.filepath)
      this.files.set(mods.filepath!, mods.content ?? '')
    })
  }

  private moveFolder(from: string, to: string): void {
    for (const [path, content] of this.inFolder(from)) {
      this.files.delete(path)
      this.files.set(to + path.slice(from.length), content)
    }
  }

  private trashFolder(folder: string): void {
    for (const [path] of this.inFolder(folder)) {
      this.files.delete(path)
      this.trash.push(path)
    }
  }

  private inFolder(folder: string): [path: string, content: string][] {
    return [...this.files].filter(([path]) => path.startsWith(`${folder}/`))
  }

  private write({ filepath, content }: VaultFileWrite): Promise<FileOutcome> {
    return this.attempt(filepath, () => this.files.set(filepath!, content ?? ''))
  }

  private async attempt(filepath: string | null | undefined, work: () => void): Promise<FileOutcome> {
    await this.pause
    if (this.failure) return { filepath: filepath ?? '', failure: this.failure }
    if (filepath) work()
    return { filepath: filepath ?? '' }
  }
}
