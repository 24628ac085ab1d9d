import type { StoredDocument, Vault } from '@/shared/records'
import { OWED_WRITES } from '../base/files/owedWrites'
import { toEngineVersion, type DatabaseSchema, type TableSchema } from '../layer/schema'
import { migrationRegistry, type MigrationEntry } from '../migrations/migrationRegistry'
import { MigrationState, type MigrationRecord } from '../migrations/MigrationRecord'
import { CLOUD_STATES, cloudStatesSchema } from '../sync/protocol/cloudStates'

export const VAULT_DATABASE_VERSION = 6.9

const byPath: TableSchema = { indexes: { filepath: { unique: true } } }

/** An index with path and time of each page: at a start the files are compared with it, and no page has to be read. */
export const FILE_STATES = 'filepath,updatedAt'

export const PROMISED_IDS = '_promisedIds'

export const FOLDER_STATE = '_folderState'

const vaultTables: Record<string, TableSchema> = {
  // The first upload goes in this order: folders come before their pages.
  projects: byPath,
  documents: { indexes: { ...byPath.indexes, [FILE_STATES]: {}, dailyDoc: {} }, headOf: headOfPage },
  tasks: byPath,
  events: byPath,
  integrations: { indexes: { type: {} } },
  images: { indexes: { documentId: {}, entityId: {} } },
  views: {},
  versions: { indexes: { entityId: {} } },
  googleCalendarEvents: { indexes: { summary: {}, calendarId: {} } },
  integrationsData: { indexes: { type: {} } },
  _config: {},
  _imageData: {},
  _localConflicts: {},
  _migrations: { indexes: { version: {} } },
  [OWED_WRITES]: {},
  [PROMISED_IDS]: {},
  [FOLDER_STATE]: {},
  [CLOUD_STATES]: cloudStatesSchema,
}

/** A page without its text. The title of a sealed one is sealed together with that. */
function headOfPage(page: Partial<StoredDocument> & { encryptedData?: string | null }): object | null {
  const { content: _content, mdContent: _mdContent, encryptedData, ...head } = page
  return encryptedData ? null : head
}

/** The tables whose records lie in the vault folder. */
export const TABLES_WITH_FILES = ['documents', 'projects', 'events', 'images']

export function createVaultSchema(vault: Vault): DatabaseSchema {
  return {
    version: VAULT_DATABASE_VERSION,
    tables: vaultTables,
    newRows: storedVersion => ({
      _migrations: getAvailableMigrations(VAULT_DATABASE_VERSION, storedVersion).flatMap(([version, entry]) =>
        pendingMigrations(vault, version, entry),
      ),
    }),
  }
}

/** The migrations that a database of the stored version still needs, in order. 0 is a new database. */
export function getAvailableMigrations(target: number, stored: number): [version: number, entry: MigrationEntry][] {
  const isAhead = (version: number) =>
    toEngineVersion(version) > toEngineVersion(stored) && toEngineVersion(version) <= toEngineVersion(target)
  return Object.entries(migrationRegistry)
    .map(([version, entry]): [number, MigrationEntry] => [Number(version), entry])
    .filter(([version]) => isAhead(version))
    .sort(([a], [b]) => a - b)
}

function pendingMigrations(vault: Vault, version: number, { local, remote }: MigrationEntry): MigrationRecord[] {
  const pending = (type: MigrationRecord['type']): MigrationRecord => {
    return { id: crypto.randomUUID(), version, type, state: MigrationState.PENDING }
  }
  return [...(local ? [pending('local')] : []), ...(remote && vault.type === 'remote' ? [pending('remote')] : [])]
}
