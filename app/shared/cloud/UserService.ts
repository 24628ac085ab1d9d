import type { CloudRecord, CloudResponse } from '../bus/requests/cloud'
import { CloudEntityService, type CloudSaveOptions, type VaultId } from './CloudEntityService'

/** The account. A token, such as that of a reset link, stands in for the signed-in user's. */
export class UserService extends CloudEntityService {
  override retrieve(token?: string): Promise<CloudResponse<CloudRecord>> {
    return this.http.request('GET', this.pathOf('me', null), { token: token || undefined })
  }

  override save(
    record: CloudRecord,
    _options?: CloudSaveOptions,
    _vaultId?: VaultId,
    token?: string,
  ): Promise<CloudResponse<CloudRecord>> {
    return this.http.request('PUT', this.pathOf(record.id, null), {
      body: record,
      query: { clientId: this.clientId },
      token,
    })
  }
}
