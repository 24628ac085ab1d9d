import type { AppServices } from '@/services'
import { IntegrationsOperation, IntegrationType } from '@/shared/constants'
import { createFeedSource } from '@/shared/integrations'
import { useIntegrationStore, useVaultStore } from '@/store'

/** Calendars that are subscribed to by their address. */
export class IcsIntegrationEntityService {
  constructor(private readonly context: AppServices) {}

  /** A feed that the vault has already is only read again. */
  async createFromUrl(address: string, vaultId = useVaultStore().activeVaultId): Promise<void> {
    const url = address.trim()
    if (!url) throw new Error('URL is required')
    if (!vaultId) throw new Error('Vault is required')

    const integrations = useIntegrationStore()
    const known = integrations
      .byType(IntegrationType.ICS_CALENDAR)
      .find(source => source.data?.url === url && source.vaultId === vaultId)
    const source = known ?? createFeedSource(vaultId, url)
    if (!known) await integrations.save(source)
    this.context.workers.integrations.emit(IntegrationsOperation.MANUAL_RUN, { vaultId, id: source.id })
  }
}
