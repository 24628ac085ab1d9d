import type { CloudVaultState } from '@/shared/constants'
import type { StoredDocument, Folder, StoredEvent, Image, Vault, LocalConfig } from '@/shared/records'
import type { BaseIndexedDB, ProgressReporter } from './base/BaseIndexedDB'

/** The kinds of records that a vault folder holds. */
export interface RepositoryResolver {
  resolve(kind: string): BaseIndexedDB<{ id: string }> | null
}

/** Reports the course of an import to whoever listens. */
export interface ProgressEmitter extends ProgressReporter {
  on(event: 'progress' | 'complete', listener: (report: { vaultId: string }) => void): void
}

/** Holds the repositories and answers what concerns whole vaults. */
export declare class DatabaseController {
  readonly Documents: BaseIndexedDB<StoredDocument>
  readonly Projects: BaseIndexedDB<Folder>
  readonly Events: BaseIndexedDB<StoredEvent>
  readonly Images: BaseIndexedDB<Image>
  readonly Vaults: BaseIndexedDB<Vault>
  readonly LocalConfig: BaseIndexedDB<LocalConfig>
  dbResolver(): RepositoryResolver
  registerProgressListeners(reporter: ProgressEmitter, state: CloudVaultState): void
}
