import { readFile, stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { findMeantPicture } from '@/shared/pageHtml/patterns'
import { FileFailureCode, type UnreadableFile, type VaultFileAnswer, type VaultFileRequest } from '@/shared/vaultFolder'
import { FileError, isMissing } from './FileError'
import { listRecursive } from './listFolder'
import { readVaultFile } from './readVaultFile'
import { exists } from './replaceFile'
import type { VaultFolders } from './VaultFolders'

/** Reads what lies in the vaults, and what the user has picked. */
export class VaultReader {
  constructor(private readonly folders: VaultFolders) {}

  /**
   * Whether the name is taken. A link counts as well, although what it leads to may lie outside and is never read, and so does
   * what cannot be read: others may have closed its folder.
   */
  async exists(path: string): Promise<boolean> {
    try {
      const mayLook = (await this.folders.mayRead(path)) || (await this.folders.mayRead(dirname(path)))
      return mayLook && (await exists(path))
    } catch {
      return true
    }
  }

  existsBatch(paths: string[]): Promise<boolean[]> {
    const mayRead = this.askOnceForEachFolder()
    return Promise.all(paths.map(async path => (await mayRead(path)) && exists(path)))
  }

  /** The file that an address on a page means, as that of a picture does. Hidden ones and links are passed over. */
  async findFile(address: string, page: string): Promise<string | null> {
    const folder = this.folders.find(page)?.path ?? ''
    const entries = await this.withinOrNull(folder, filepath => listRecursive({ id: null, filepath }))
    const files = entries?.filter(({ isFile }) => isFile) ?? []
    return findMeantPicture(address, files, { filepath: page }, folder)?.filepath ?? null
  }

  /** A folder that cannot be read may be one. */
  async isFolder(path: string): Promise<boolean> {
    try {
      return (await this.folders.mayRead(path)) && (await stat(path)).isDirectory()
    } catch (error) {
      return !isMissing(error)
    }
  }

  async read(request: VaultFileRequest): Promise<VaultFileAnswer> {
    return (await this.folders.mayRead(request.filepath)) ? this.readAllowed(request) : refused(request)
  }

  /** One answer a request, in their order. */
  async readBatch(requests: VaultFileRequest[]): Promise<VaultFileAnswer[]> {
    const mayRead = this.askOnceForEachFolder()
    return Promise.all(
      requests.map(async request => ((await mayRead(request.filepath)) ? this.readAllowed(request) : refused(request))),
    )
  }

  /** Whether a path may be read, as all that lies in a folder that may be. */
  private askOnceForEachFolder(): (path: string) => Promise<boolean> {
    const folders = new Map<string, Promise<boolean>>()
    return async path => {
      const folder = dirname(path)
      const known = folders.get(folder) ?? this.folders.mayRead(folder)
      folders.set(folder, known)
      return (await known) || this.folders.mayRead(path)
    }
  }

  private async readAllowed(request: VaultFileRequest): Promise<VaultFileAnswer> {
    const answer = await readVaultFile(request)
    const isMissing = answer.failure?.code === FileFailureCode.MISSING
    if (isMissing) this.folders.find(request.filepath)?.register.registerMiss(request.filepath)
    if (!answer.failure && answer.isMarked && request.id) this.folders.marked.add(request.id)
    return answer
  }

  /** Null when the file is missing or cannot be read. */
  async readBase64(path: string): Promise<string | null> {
    if (!(await this.folders.mayRead(path))) return null
    return readFile(path, 'base64').catch(() => null)
  }

  /**
   * Like `within`, but null for every failure: a request over the bus that throws is not answered until it times out.
   */
  async withinOrNull<Result>(path: string, work: (path: string) => Promise<Result>): Promise<Result | null> {
    try {
      return await this.within(path, work)
    } catch {
      return null
    }
  }

  /** Runs any other work that reads at a path, if that is allowed. */
  async within<Result>(path: string, work: (path: string) => Promise<Result>): Promise<Result> {
    if (!(await this.folders.mayRead(path))) throw new FileError(FileFailureCode.OUTSIDE_VAULT, outsideMessage)
    return work(path)
  }
}

const outsideMessage = 'The path lies in no known vault, and the user did not pick it'

function refused({ filepath }: VaultFileRequest): UnreadableFile {
  return { filepath, failure: { code: FileFailureCode.OUTSIDE_VAULT, message: outsideMessage } }
}
