import type { PayloadOf, ReplyOf } from '@/shared/bus'
import type { Vault } from '@/shared/records'
import {
  FileFailureCode,
  isShownFolder,
  type FileCopy,
  type FileFailure,
  type FileOutcome,
  type FolderEntry,
  type VaultFileAnswer,
  type VaultFileRequest,
  type VaultFolderOperation,
} from '@/shared/vaultFolder'
import type { WorkerContext } from '../context'

const READ_TIMEOUT = 60_000
/** Milliseconds. It can take this long to copy the films of a whole vault from one slow disk to another. */
const COPY_TIMEOUT = 3_600_000
const unanswered: FileFailure = { code: FileFailureCode.FAILED, message: 'The host left the file out' }

interface WaitingBatch {
  paths: Set<string>
  resolve: (answers: VaultFileAnswer[]) => void
}

/**
 * Asks the host for files and folders. During an import the texts come over a channel of their own, past the window.
 */
export class DeviceLoader {
  private port: MessagePort | null = null
  private readonly waiting = new Set<WaitingBatch>()
  /** The symbolic links that listings left out, by their paths. */
  readonly links = new Map<string, FolderEntry>()

  constructor(private readonly context: WorkerContext) {}

  /** Opens the channel; without it, files are read by single requests. */
  start(): void {
    if (this.port) return
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = ({ data }: MessageEvent<VaultFileAnswer[]>) => this.receiveAnswers(data)
    this.port = port1
    this.context.emit('deviceService', 'generic transfer port', { key: 'importer-loader-port', port: port2 }, [port2])
  }

  done(): void {
    this.port?.postMessage('done')
    this.port?.close()
    this.port = null
    this.waiting.clear()
    this.links.clear()
  }

  isDir(path: string): Promise<boolean> {
    return this.ask('project:isDir', path)
  }

  /** False while the disk of the vault is away. */
  vaultExists({ id, filepath }: Vault): Promise<boolean> {
    return this.ask('vault:exists', { id, filepath })
  }

  isBlank(id: string): Promise<boolean> {
    return this.ask('vault:isBlank', { id })
  }

  /** Paths at which the watcher knows something that is no longer there. */
  listMissing(id: string): Promise<string[]> {
    return this.ask('vault:listMissing', { id })
  }

  exists(filepath: string): Promise<boolean> {
    return this.ask('entity:exists', { filepath })
  }

  /** False for a link, too. What is there and cannot be read may be a file. */
  async isFile(filepath: string): Promise<boolean> {
    return (await this.exists(filepath)) && (await this.parseFilepath(filepath))?.isFile !== false
  }

  parseFilepath(path: string): Promise<FolderEntry | null> {
    return this.ask('project:parseFilepath', path)
  }

  /** All that lies below a folder; null when it cannot be told, because a disk is away. */
  async listDir(path: string): Promise<FolderEntry[] | null> {
    const entries = await this.ask('project:listRecursive', { id: null, filepath: path })
    for (const entry of entries ?? []) if (entry.isLink) this.links.set(entry.filepath, entry)
    return entries?.filter(entry => !entry.isLink && !isIgnoredFolder(entry)) ?? null
  }

  /** One answer a request, in their order. Several calls may wait at the same time. */
  async readBatch(requests: VaultFileRequest[]): Promise<VaultFileAnswer[]> {
    if (requests.length === 0) return []
    const { port } = this
    const answers = port ? await this.readOver(port, requests) : await this.ask('entity:batchRead', requests)
    const byPath = new Map(answers.map(answer => [answer.filepath, answer]))
    return requests.map(({ filepath }) => byPath.get(filepath) ?? { filepath, failure: unanswered })
  }

  copy(pairs: FileCopy[]): Promise<FileOutcome[]> {
    return this.ask('attachment:copy', pairs, COPY_TIMEOUT)
  }

  /** The bytes as base64; empty when the file cannot be read. */
  readAttachment(filepath: string): Promise<string> {
    return this.ask('attachment:read', { filepath })
  }

  private readOver(port: MessagePort, requests: VaultFileRequest[]): Promise<VaultFileAnswer[]> {
    return new Promise((resolve, reject) => {
      const batch: WaitingBatch = {
        paths: new Set(requests.map(({ filepath }) => filepath)),
        resolve: answers => {
          clearTimeout(timer)
          resolve(answers)
        },
      }
      const timer = setTimeout(() => {
        this.waiting.delete(batch)
        reject(new Error('The host did not answer with the files'))
      }, READ_TIMEOUT)
      this.waiting.add(batch)
      port.postMessage(requests)
    })
  }

  /**
   * Finds the batch that waits for these answers by the paths of its files. By order alone, one answer that is lost
   * would give every later page the text of another file.
   */
  private receiveAnswers(answers: VaultFileAnswer[]): void {
    const batch = [...this.waiting].find(({ paths }) => answers.some(({ filepath }) => paths.has(filepath)))
    if (!batch) return
    this.waiting.delete(batch)
    batch.resolve(answers)
  }

  private async ask<Name extends VaultFolderOperation>(
    operation: Name,
    payload: PayloadOf<'deviceService', Name>,
    timeout?: number,
  ): Promise<ReplyOf<'deviceService', Name>> {
    return (await this.context.invoke('deviceService', operation, payload, undefined, timeout)).payload
  }
}

export function isIgnoredFolder({ isDirectory, name }: FolderEntry): boolean {
  return isDirectory && !isShownFolder(name)
}
