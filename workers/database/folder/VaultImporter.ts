import type { Vault } from '@/shared/records'
import type { FolderEntry } from '@/shared/vaultFolder'
import type { WorkerContext } from '../context'
import type { ImportProgress } from './ImportProgress'

export interface ImportOptions {
  /** The records are new and their files are copied into the vault; else they mirror files that lie in it. */
  copy: boolean
  /** Files in one request to the host. */
  batchSize: number
}

/** Brings files into one vault's database. Its runs follow one another. */
export declare class VaultImporter {
  constructor(context: WorkerContext, vault: Vault, reporter: ImportProgress, options?: Partial<ImportOptions>)

  /** One file or a whole tree: the vault's own folder on its first load. */
  importUsingFilepath(path: string, options?: Partial<ImportOptions>): Promise<void>
  /** What the user chose or dropped. */
  importUsingMultipleFilepaths(paths: string[], options?: Partial<ImportOptions>): Promise<void>
  /** What was changed in the vault's folder while nobody watched. An absent folder changes nothing. */
  importChanges(): Promise<void>
  importFilepaths(entries: FolderEntry[], options?: Partial<ImportOptions>): Promise<void>
}
