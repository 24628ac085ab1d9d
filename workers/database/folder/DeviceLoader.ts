import type { PayloadOf, ReplyOf } from '@/shared/bus'
import type { Vault } from '@/shared/records'
import type {
  FileCopy,
  FileOutcome,
  FolderEntry,
  VaultFileAnswer,
  VaultFileRequest,
  VaultFolderOperation,
} from '@/shared/vaultFolder'
import type { WorkerContext } from '../context'

const READ_TIMEOUT = 60_000

/** Never folders of the user's; the pages in the first two are read all the same. */
const ignoredFolders = ['My Day', '.trash', '.tasks', '.events', '.obsidian', '.git', '.github', '.vscode', '.idea']

/** The importer's way to the files. Bulk contents come over a channel of their own, past the window. */
export class DeviceLoader {
  private port: MessagePort | null = null
  private readonly waiting: ((answers: VaultFileAnswer[]) => void)[] = []

  constructor(private readonly context: WorkerContext) {}

  /** Opens the channel; without it, files are read by single requests. */
  start(): void {
    if (this.port) return
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = ({ data }: MessageEvent<VaultFileAnswer[]>) => this.waiting.shift()?.(data)
    this.port = port1
    this.context.emit('deviceService', 'generic transfer port', { key: 'importer-loader-port', port: port2 }, [port2])
  }

  done(): void {
    this.port?.postMessage('done')
    this.port?.close()
    this.port = null
    this.waiting.length = 0
  }

  isDir(path: string): Promise<boolean> {
    return this.ask('project:isDir', path)
  }

  /** False while the disk of the vault is away. */
  vaultExists({ id, filepath }: Vault): Promise<boolean> {
    return this.ask('vault:exists', { id, filepath })
  }

  exists(filepath: string): Promise<boolean> {
    return this.ask('entity:exists', { filepath })
  }

  parseFilepath(path: string): Promise<FolderEntry | null> {
    return this.ask('project:parseFilepath', path)
  }

  /** All that lies below a folder; null when it cannot be told, because a disk is away. */
  async listDir(path: string): Promise<FolderEntry[] | null> {
    const entries = await this.ask('project:listRecursive', { id: null, filepath: path })
    return entries?.filter(entry => !isIgnoredFolder(entry)) ?? null
  }

  /** One answer a request, in their order. Several calls may wait at the same time. */
  async readBatch(requests: VaultFileRequest[]): Promise<VaultFileAnswer[]> {
    const { port } = this
    if (!port) return this.ask('entity:batchRead', requests)
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => reject(new Error('The host did not answer with the files')), READ_TIMEOUT)
      this.waiting.push(answers => {
        clearTimeout(timer)
        resolve(answers)
      })
      port.postMessage(requests)
    })
  }

  copy(pairs: FileCopy[]): Promise<FileOutcome[]> {
    return this.ask('attachment:copy', pairs)
  }

  /** The bytes as base64; empty when the file cannot be read. */
  readAttachment(filepath: string): Promise<string> {
    return this.ask('attachment:read', { filepath })
  }

  private async ask<Name extends VaultFolderOperation>(
    operation: Name,
    payload: PayloadOf<'deviceService', Name>,
  ): Promise<ReplyOf<'deviceService', Name>> {
    return (await this.context.invoke('deviceService', operation, payload)).payload
  }
}

export function isIgnoredFolder({ isDirectory, name }: FolderEntry): boolean {
  return isDirectory && ignoredFolders.includes(name)
}
