import { isUndefined, omit, omitBy } from 'lodash-es'
import type { WorkerHandle } from '@/bus/WorkerEndpoint'
import type { ServiceMessage } from '@/shared/bus'
import { GenericOperation } from '@/shared/constants'
import { findInPage } from '@/shared/pageHtml/findInPage'
import { mergeContent } from '@/shared/pageHtml/merge/mergeContent'

interface Row {
  id: string
  [field: string]: unknown
}
interface Asked {
  table?: string
  vaultId?: string
  payload?: {
    vaultId?: string
    entity?: Row | Row[]
    id?: string
    ids?: string[]
    cursor?: string | null
    query?: Record<string, { eq?: unknown }>
  }
}

/** Answers the window like the database worker, from memory. Everything is copied, as between threads. */
export class FakeDatabase implements WorkerHandle {
  onmessage: WorkerHandle['onmessage'] = null
  private readonly saves: { table: string; entity: Row }[] = []
  pageSize = 1000
  /**
   * Called before each answer. If it returns a promise, the answer waits for that; if it throws, there is no answer.
   */
  interfere: (operation: string, asked: Asked) => void | Promise<void> = () => {}
  private readonly tables = new Map<string, Map<string, Row>>()
  private activeVaultId: string | null = null

  rows(vaultId: string, table: string): Map<string, Row> {
    const key = `${vaultId}/${table}`
    const rows = this.tables.get(key) ?? new Map<string, Row>()
    this.tables.set(key, rows)
    return rows
  }

  /** The records that were sent to be saved, in that order. */
  savesOf(table: string): Row[] {
    return this.saves.filter(save => save.table === table).map(save => save.entity)
  }

  put(vaultId: string, table: string, ...rows: Row[]): void {
    for (const row of rows) this.rows(vaultId, table).set(row.id, structuredClone(row))
  }

  postMessage({ operation, payload, messageId }: ServiceMessage): void {
    const asked = structuredClone(payload) as Asked
    void this.answer(operation, asked, messageId)
  }

  private async answer(operation: string, asked: Asked, messageId?: string): Promise<void> {
    try {
      await this.interfere(operation, asked)
    } catch {
      return
    }
    const reply = structuredClone(this.handle(operation, asked) ?? {})
    const data: ServiceMessage = { operation: GenericOperation.RESPONSE, payload: reply, messageId }
    if (messageId) this.onmessage?.({ data, ports: [] } as unknown as MessageEvent<ServiceMessage>)
  }

  private handle(operation: string, { table = '', payload = {} }: Asked): unknown {
    const rows = this.rows(payload.vaultId ?? '', table)
    const entities = [payload.entity ?? []].flat()
    switch (operation) {
      case 'database list':
        return payload.cursor === undefined ? [...rows.values()] : this.pageAfter(rows, payload.cursor)
      case 'database list read':
        return this.pageAfter(rows, payload.cursor ?? null).map(row => ({
          ...omit(row, 'content'),
          found: findInPage({ content: row['content'] as string }),
        }))
      case 'database list ids':
        return [...rows.keys()].sort()
      case 'database list unsafe':
        return [...rows.keys()].filter(id => id === 'unsent')
      case 'database list heads':
        return this.pageAfter(rows, payload.cursor ?? null).map(row => omit(row, 'content'))
      case 'database list by ids':
        return (payload.ids ?? []).flatMap(id => rows.get(id) ?? [])
      case 'database list by query':
        return [...rows.values()].filter(row =>
          Object.entries(payload.query ?? {}).every(([field, { eq }]) => row[field] === eq),
        )
      case 'database retireve':
        return rows.get(payload.id ?? '')
      case 'database save':
      case 'database create bulk':
        for (const entity of entities) {
          const { basedOn, ...given } = entity
          // A field that is undefined keeps its stored value.
          const fields = omitBy(given, isUndefined) as Row
          const stored = rows.get(entity.id)
          this.saves.push({ table, entity: fields })
          const isJoined = typeof basedOn === 'string' && stored && 'content' in fields
          const joined = isJoined && { content: mergeContent(basedOn, String(fields.content), String(stored.content)) }
          rows.set(entity.id, { ...stored, ...fields, ...joined })
        }
        return rows.get(entities[0]!.id)
      case 'database delete':
      case 'database delete bulk':
        for (const { id } of entities) rows.delete(id)
        return undefined
      case 'database set active vault':
        this.activeVaultId = payload.id ?? null
        return undefined
      case 'database get active vault': {
        const vaults = this.rows('', 'vaults')
        return vaults.get(this.activeVaultId ?? '') ?? [...vaults.values()][0]
      }
      default:
        return undefined
    }
  }

  private pageAfter(rows: Map<string, Row>, cursor: string | null): Row[] {
    const sorted = [...rows.values()].sort((a, b) => (a.id < b.id ? -1 : 1))
    return sorted.filter(row => cursor === null || row.id > cursor).slice(0, this.pageSize)
  }
}
