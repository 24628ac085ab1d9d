import { chunk } from 'lodash-es'
import type { Operation } from '@/shared/bus'
import type { DatabaseQuery } from '@/shared/records'
import type { IntegrationContext } from './IntegrationContext'

export type Change<Row> = Partial<Row> & { id: string }

/** Records in one save. The window takes in each batch at once, and the person's own saves wait until it is written. */
const BATCH_SIZE = 100
/** Milliseconds. The database may be busy with an import. */
const DATABASE_TIMEOUT = 60_000

/**
 * One table of a vault, as runners use it. They save under a client id that no window has, so that the window hears of
 * every change.
 */
export class VaultRecords<Row extends { id: string }> {
  constructor(
    private readonly context: Pick<IntegrationContext, 'invoke'>,
    private readonly table: string,
    /** Empty for a table of the configuration. */
    private readonly vaultId: string,
  ) {}

  async retrieve(id: string): Promise<Row | null> {
    const row = (await this.ask('database retireve', { id })) as Partial<Row> | null
    return row?.id ? (row as Row) : null
  }

  async list(query?: unknown): Promise<Row[]> {
    return this.toRows(await this.ask('database list', { query }))
  }

  async listIds(): Promise<string[]> {
    const ids = await this.ask('database list ids', {})
    return Array.isArray(ids) ? (ids as string[]) : []
  }

  async listByIds(ids: string[]): Promise<Row[]> {
    return ids.length > 0 ? this.toRows(await this.ask('database list by ids', { ids })) : []
  }

  async save(entity: Change<Row>): Promise<void> {
    await this.ask('database save', { entity, meta: { clientId: crypto.randomUUID() } })
  }

  async listByQuery(query: DatabaseQuery): Promise<Row[]> {
    return this.toRows(await this.ask('database list by query', { query }))
  }

  async saveAll(rows: Change<Row>[], clientId: string = crypto.randomUUID()): Promise<void> {
    for (const entity of chunk(rows, BATCH_SIZE)) {
      await this.ask('database create bulk', { entity, meta: { clientId } })
    }
  }

  async deleteAll(rows: { id: string }[]): Promise<void> {
    for (const batch of chunk(rows, BATCH_SIZE)) {
      await this.ask('database delete bulk', { entity: batch.map(({ id }) => ({ id })) })
    }
  }

  private ask(operation: Operation<'database'>, asked: object): Promise<unknown> {
    const { table, vaultId } = this
    const request = { table, vaultId, payload: { vaultId, ...asked }, callerContext: `integrations ${table}` }
    return this.context.invoke('database', operation, request, [], DATABASE_TIMEOUT)
  }

  private toRows(answer: unknown): Row[] {
    return Array.isArray(answer) ? (answer as Row[]) : []
  }
}
