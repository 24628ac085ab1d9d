import { DatabaseOperation } from '@/shared/constants'
import type { DatabaseQuery, SaveOptions } from '@/shared/records'
import type { DatabaseWorkerEndpoint } from './DatabaseWorkerEndpoint'

/** Nothing was stored, since the disk is full. There can be room again at any moment. */
export class NoRoom extends Error {}

/** One table of the database, as the window uses it. */
export class RepositoryClient<Row extends { id: string }> {
  constructor(
    private readonly database: DatabaseWorkerEndpoint,
    private readonly table: string,
  ) {}

  /** Answers the record as it is stored now; the fields that were not given are kept. */
  async save(vaultId: string, entity: Partial<Row> & { id: string }, meta?: SaveOptions): Promise<Row> {
    const saved = (await this.database.request(DatabaseOperation.SAVE, this.table, vaultId, { entity, meta })) as Row
    if ('hasNoRoom' in saved) throw new NoRoom(`There is no room for ${this.table}/${entity.id}`)
    return saved
  }

  async delete(vaultId: string, entity: { id: string }, meta?: SaveOptions): Promise<void> {
    await this.database.request(DatabaseOperation.DELETE, this.table, vaultId, { entity, meta })
  }

  list(vaultId: string, query?: DatabaseQuery): Promise<Row[]> {
    return this.database.list<Row>(vaultId, this.table, query)
  }

  retrieve(vaultId: string, id: string): Promise<Row | null> {
    return this.database.retrieve<Row>(vaultId, this.table, id)
  }

  /** Hands over one batch after another, then null. */
  async listWithPagination(
    vaultId: string,
    lastId: string | null,
    onBatch: (records: Row[] | null) => void | Promise<void>,
  ): Promise<void> {
    let cursor = lastId
    for (;;) {
      const batch = await this.database.list<Row>(vaultId, this.table, undefined, { cursor })
      if (batch.length === 0) break
      await onBatch(batch)
      cursor = batch[batch.length - 1]!.id
    }
    await onBatch(null)
  }
}
