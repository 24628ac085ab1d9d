import { DatabaseOperation } from '@/shared/constants'
import type { DatabaseQuery, SaveOptions } from '@/shared/records'
import type { DatabaseWorkerEndpoint } from './DatabaseWorkerEndpoint'

/** One table of the database, as the window uses it. */
export class RepositoryClient<Row extends { id: string }> {
  constructor(
    private readonly database: DatabaseWorkerEndpoint,
    private readonly table: string,
  ) {}

  /** Answers the record as it is stored now; the fields that were not given are kept. */
  async save(vaultId: string, entity: Partial<Row> & { id: string }, meta?: SaveOptions): Promise<Row> {
    return (await this.database.request(DatabaseOperation.SAVE, this.table, vaultId, { entity, meta })) as Row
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
