/*
 * Saves integrations together with the id of this client, and builds the address where a vault's
 * Google Calendar is authorized.
 */
import type { CloudRecord, CloudResponse } from '@/shared/bus/requests/cloud'
import { CloudEntityService, type CloudSaveOptions, type VaultId } from '@/shared/cloud'

export class IntegrationsService extends CloudEntityService {
  override save(
    record: CloudRecord,
    options?: CloudSaveOptions,
    vaultId?: VaultId,
  ): Promise<CloudResponse<CloudRecord>> {
    // The record is spread last, so a `clientId` that it already carries wins over ours.
    return super.save({ clientId: this.clientId, ...record }, options, vaultId)
  }

  /** The address holds the access token: never log or track it. */
  async googleAuthUrl(vaultId: string): Promise<string> {
    const token = (await this.http.tokens.current()) ?? ''
    return `${this.APIRoot(vaultId)}/google_calendar/authorize?token=${encodeURIComponent(token)}`
  }
}
