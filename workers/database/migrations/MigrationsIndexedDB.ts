/*
 * Keeps a record for each migration of a vault and works off those that are pending.
 * `migrateLocal` and `migrateRemote` read the pending rows of their type, lowest version first,
 * queue a job for each and wait for the vault's queue to finish. A job runs its step from the
 * registry and then marks the row as done or failed, so a later call does not take it up again.
 */
import { SerialQueue } from '@/shared/timing'
import { BaseIndexedDB } from '../base/BaseIndexedDB'
import { migrationRegistry } from './migrationRegistry'
import { MigrationState, type MigrationRecord } from './MigrationRecord'

/** Runs what the records of a vault have yet to undergo, one step after another. */
export class MigrationsIndexedDB extends BaseIndexedDB<MigrationRecord> {
  override readonly tableName = '_migrations'
  override entity = 'migrations'
  private readonly queue = new Map<string, SerialQueue>()

  migrateLocal(vaultId: string): Promise<void> {
    return this.migrate(vaultId, 'local')
  }

  migrateRemote(vaultId: string): Promise<void> {
    return this.migrate(vaultId, 'remote')
  }

  async getAvailableMigrations(vaultId: string, type: MigrationRecord['type']): Promise<MigrationRecord[]> {
    const isPending = (row: MigrationRecord) => row.type === type && row.state === MigrationState.PENDING
    return (await this.list(vaultId, undefined, isPending)).sort((a, b) => a.version - b.version)
  }

  /** A row whose version has no such step stays pending. */
  queueMigrations(vaultId: string, rows: MigrationRecord[]): void {
    for (const { id, version, type } of rows) {
      // The number becomes the key, so 6.2 looks up `'6.2'`, while 7.0 would look up `'7'`.
      const step = migrationRegistry[String(version)]?.[type]
      if (!step) continue
      this.queueOf(vaultId).execute(async () => {
        try {
          await step(vaultId, this.context)
          await this.updateMigrationState(vaultId, id, MigrationState.DONE)
        } catch (error) {
          // The error goes no further than this job, so the row and the console are where a
          // failure shows.
          console.error(`Migration ${version} of vault ${vaultId} failed`, error)
          const errorMessage = error instanceof Error ? error.message : String(error)
          await this.updateMigrationState(vaultId, id, MigrationState.FAILED, { errorMessage })
        }
      })
    }
  }

  awaitMigrations(vaultId: string): Promise<void> {
    return this.queueOf(vaultId).awaitQueueFinish()
  }

  updateMigrationState(
    vaultId: string,
    id: string,
    state: MigrationState,
    fields: Partial<MigrationRecord> = {},
  ): Promise<MigrationRecord> {
    return this.save(vaultId, { id, state, ...fields })
  }

  private async migrate(vaultId: string, type: MigrationRecord['type']): Promise<void> {
    const rows = await this.getAvailableMigrations(vaultId, type)
    if (rows.length === 0) return
    this.queueMigrations(vaultId, rows)
    await this.awaitMigrations(vaultId)
  }

  private queueOf(vaultId: string): SerialQueue {
    // Local and remote steps of a vault share one queue. It has to be stored, or `awaitMigrations`
    // would wait for a new, empty one.
    const queue = this.queue.get(vaultId) ?? new SerialQueue()
    this.queue.set(vaultId, queue)
    return queue
  }
}
