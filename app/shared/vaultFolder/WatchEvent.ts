import type { ForeignText } from './FileOutcome'
import type { FolderEntry } from './FolderEntry'

export type WatchedEntity = 'document' | 'folder' | 'attachment' | 'config'

/** A parsed path with the vault to which it belongs. */
type WatchedEntry = FolderEntry & { vaultId: string }

export interface PathEvent {
  event: 'add' | 'change' | 'delete'
  entity: WatchedEntity
  path: string
  data: WatchedEntry
}

/** The same file or folder at another path. */
export interface RenameEvent {
  event: 'rename'
  entity: WatchedEntity
  /** The new path. */
  path: string
  data: { vaultId: string; from: FolderEntry; to: FolderEntry }
}

/** The vault's own folder has gone, perhaps with its disk ("delete"), or is there again ("add"). */
interface VaultEvent {
  event: 'add' | 'delete'
  entity: 'vault'
  path: string
  data: { vaultId: string }
}

/** After the file of a page (`id`) was replaced, a program that had read `before` has still written in the old one. */
export interface LateEvent {
  event: 'late'
  entity: 'document'
  path: string
  data: { vaultId: string; id: string; before: string; written: ForeignText }
}

/** What someone other than this application did in a vault folder. A batch holds events of one vault. */
export type WatchEvent = PathEvent | RenameEvent | VaultEvent | LateEvent
