import type { AppServices } from '@/services'
import { DatabaseOperation } from '@/shared/constants'
import type { SaveOptions } from '@/shared/records'
import { useVaultStore } from '@/store'

/** What an entity service needs of the store that holds its records. */
export interface EntityStore<Row extends { id: string }> {
  byId(id: string): Row | null
  list: readonly Row[]
  update(change: Partial<Row> & { id: string }): unknown
  delete(id: string): unknown
}

/**
 * One kind of record as screens use it: reads and changes go to its store, lasting writes to the database. The
 * database never reports the window's own changes, so whoever calls `saveToDB` keeps the store current.
 */
export abstract class EntityController<Row extends { id: string }> {
  /** The name of the table, for services that save by themselves. */
  protected readonly dbTable: string = 'controller'

  constructor(protected readonly context: AppServices) {}

  protected abstract get store(): EntityStore<Row>

  get activeVaultId(): string | null {
    return useVaultStore().activeVaultId
  }

  byId(id: string): Row | null {
    return this.store.byId(id)
  }

  list(): readonly Row[] {
    return this.store.list
  }

  saveToStore(change: Partial<Row> & { id: string }): Promise<void> {
    return Promise.resolve(this.store.update(change)) as Promise<void>
  }

  delete(id: string): Promise<void> {
    return Promise.resolve(this.store.delete(id)) as Promise<void>
  }

  saveToDB(vaultId: string, entity: Partial<Row> & { id: string }, meta?: SaveOptions): Promise<unknown> {
    return this.context.serviceRegistry.invoke('database', DatabaseOperation.SAVE, {
      table: this.dbTable,
      vaultId,
      payload: { vaultId, entity, meta },
      callerContext: 'entities/controller saveToDB ',
    })
  }
}
