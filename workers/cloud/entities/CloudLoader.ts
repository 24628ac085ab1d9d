/*
 * Posts the list of wanted entities to the address of one vault, either for their contents or for
 * the deletions, and passes the backend's response on with a list as its data.
 */
import type { CloudResponse, LoadedEntity, RequestedEntity } from '@/shared/bus/requests/cloud'
import { apiRoot, type CloudHttp } from '@/shared/cloud'

/** All tables of a vault in one request. */
export class CloudLoader {
  constructor(private readonly http: CloudHttp) {}

  load(vaultId: string, requested: RequestedEntity[]): Promise<CloudResponse<LoadedEntity[]>> {
    return this.post(this.APIRoot(vaultId), requested)
  }

  loadDeleteChanges(vaultId: string, requested: RequestedEntity[]): Promise<CloudResponse<LoadedEntity[]>> {
    return this.post(`${this.APIRoot(vaultId)}/deletechanges`, requested)
  }

  private APIRoot(vaultId: string): string {
    return `${apiRoot}/${encodeURIComponent(vaultId)}/initialize`
  }

  private async post(path: string, body: RequestedEntity[]): Promise<CloudResponse<LoadedEntity[]>> {
    const response = await this.http.request<LoadedEntity[]>('POST', path, { body })
    // The order matters: `data` after the spread replaces a null. A failed request therefore also
    // yields an empty list, and only `status` tells it from an empty vault.
    return { ...response, data: response.data ?? [] }
  }
}
