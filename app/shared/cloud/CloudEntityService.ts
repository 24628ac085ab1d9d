import type { CloudRecord, CloudResponse } from '../bus/requests/cloud'
import type { CloudHttp } from './CloudHttp'
import { apiRoot, type DeletionTerms } from './contract'

export type VaultId = string | null | undefined

export interface CloudSaveOptions {
  create: boolean
}

/** The records of one kind: in a vault, or without one in the account. */
export class CloudEntityService {
  constructor(
    protected readonly http: CloudHttp,
    readonly entity: string,
    /** Tells the backend whom it need not notify of a write. */
    protected readonly clientId: string,
  ) {}

  APIRoot(vaultId: VaultId): string {
    return vaultId ? `${apiRoot}/${encodeURIComponent(vaultId)}/${this.entity}` : `${apiRoot}/${this.entity}`
  }

  retrieve(id: string, vaultId?: VaultId, _dataStamp?: string): Promise<CloudResponse<CloudRecord> | Uint8Array> {
    return this.http.request('GET', this.pathOf(id, vaultId))
  }

  list(vaultId: VaultId, since?: number): Promise<CloudResponse<CloudRecord[]>> {
    return this.http.request('GET', this.APIRoot(vaultId), { query: { since } })
  }

  listDeleteChanges(vaultId: VaultId, since?: number): Promise<CloudResponse<CloudRecord[]>> {
    return this.http.request('GET', `${this.APIRoot(vaultId)}/deletechanges`, { query: { since } })
  }

  save(record: CloudRecord, options?: CloudSaveOptions, vaultId?: VaultId): Promise<CloudResponse<CloudRecord>> {
    return options?.create
      ? this.write('POST', this.APIRoot(vaultId), record)
      : this.write('PUT', this.pathOf(record.id, vaultId), record)
  }

  saveBatch(
    records: CloudRecord[],
    vaultId?: VaultId,
    options?: CloudSaveOptions,
  ): Promise<CloudResponse<CloudRecord[]> | CloudResponse<CloudRecord>[]> {
    return this.write<CloudRecord[]>('POST', `${this.APIRoot(vaultId)}/batch`, {
      records,
      create: options?.create ?? false,
    })
  }

  delete(id: string, vaultId?: VaultId, terms?: DeletionTerms): Promise<CloudResponse> {
    return this.http.request('DELETE', this.pathOf(id, vaultId), { query: { clientId: this.clientId, ...terms } })
  }

  protected pathOf(id: string, vaultId: VaultId): string {
    return `${this.APIRoot(vaultId)}/${encodeURIComponent(id)}`
  }

  protected write<Data>(method: string, path: string, body: unknown, timeout?: number): Promise<CloudResponse<Data>> {
    return this.http.request(method, path, { body, query: { clientId: this.clientId }, timeout })
  }
}
