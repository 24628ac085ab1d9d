import type { AppServices } from '@/services'
import { IntegrationType } from '@/shared/constants'
import { startConnecting } from '../integration/startConnecting'

/** Google accounts as sources of the vault's calendar. */
export class GoogleCalendarEntityService {
  constructor(private readonly context: AppServices) {}

  /** The backend makes the record, which then arrives like any change from another device. */
  authorize(vaultId: string): Promise<void> {
    return startConnecting(this.context, IntegrationType.GOOGLE_CALENDAR, vaultId)
  }
}
