import type { WorkerContext } from '../context'
import { migrateLegacyTasks } from './legacyTasks/migrateLegacyTasks'
import { migrateArchiveViewDefinitions, migrateViewDefinitions } from './rewriteViews'

/** Rewrites stored records of one vault. Resolves when its work is committed. */
export type MigrationStep = (vaultId: string, context: WorkerContext) => Promise<void>

export interface MigrationEntry {
  /** For every vault. */
  local?: MigrationStep
  /** For vaults in the cloud. */
  remote?: MigrationStep
}

/** What the records of a vault undergo once, by the version of the vault database that needs it. */
export const migrationRegistry: Record<string, MigrationEntry> = {
  6.2: { local: migrateLegacyTasks },
  6.3: { local: migrateViewDefinitions },
  // After the one before, which takes the archive for a view like any other.
  6.4: { local: migrateArchiveViewDefinitions },
}
