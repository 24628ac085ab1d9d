import type { AppServices } from '@/services'
import { isAccepted } from '@/shared/cloud/CloudHttp'
import { IntegrationsOperation, IntegrationType } from '@/shared/constants'
import { useIntegrationStore } from '@/store'
import { startConnecting } from '../integration/startConnecting'

/** Google accounts as sources of the vault's calendar. */
export class GoogleCalendarEntityService {
  constructor(private readonly context: AppServices) {}

  authorize(vaultId: string): Promise<void> {
    return startConnecting(this.context, IntegrationType.GOOGLE_CALENDAR, vaultId)
  }

  /** The backend makes the record, which then arrives like any change from another device. */
  async createIntegration({ vaultId, ticket }: { vaultId: string; ticket: string }): Promise<void> {
    const { serviceRegistry, utils, workers } = this.context
    const answer = await serviceRegistry.invoke('cloudService', 'google integration connect', { vaultId, ticket })
    if (!answer || !isAccepted(answer)) return utils.showErrorNotification('Error connecting account')
    // An account that is connected again has a record that still says that Google refused it. A new run brings that up
    // to date.
    for (const { id } of useIntegrationStore().byType(IntegrationType.GOOGLE_CALENDAR)) {
      workers.integrations.emit(IntegrationsOperation.MANUAL_RUN, { vaultId, id })
    }
  }
}
