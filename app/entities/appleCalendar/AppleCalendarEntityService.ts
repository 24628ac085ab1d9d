import type { AppServices } from '@/services'
import { IntegrationsOperation, IntegrationType } from '@/shared/constants'
import { APPLE_FULL_ACCESS } from '@/shared/integrations'
import type { Integration } from '@/shared/records'
import { useIntegrationStore, useVaultStore } from '@/store'
import { namedModals } from '@/ui/namedScreens'

const NAME = 'Apple Calendar'

/** The calendars of macOS as a source of the vault. */
export class AppleCalendarEntityService {
  constructor(private readonly context: AppServices) {}

  async getAccessStatus(): Promise<number> {
    return (await window.devicedriver?.AppleCalendarSync.getAccessStatus()) ?? 0
  }

  async requestAccess(): Promise<boolean> {
    return (await window.devicedriver?.AppleCalendarSync.requestAccess()) ?? false
  }

  /**
   * Asks for access if there is none yet. If the system refuses, a dialog says where it can be allowed. Answers the
   * status.
   */
  async ensureAccess(): Promise<number> {
    const before = await this.getAccessStatus()
    const access = before !== APPLE_FULL_ACCESS && (await this.requestAccess()) ? await this.getAccessStatus() : before
    if (access !== APPLE_FULL_ACCESS) this.openPermissionsModal()
    return access
  }

  getIntegration(): Integration | null {
    return useIntegrationStore().byType(IntegrationType.APPLE_CALENDAR)[0] ?? null
  }

  async createIntegration(vaultId = useVaultStore().activeVaultId): Promise<void> {
    if (!vaultId) throw new Error('Vault is required')
    const data = { name: NAME, calendars: [], access: await this.getAccessStatus() }
    await this.saveAndRun({ id: crypto.randomUUID(), name: NAME, type: IntegrationType.APPLE_CALENDAR, vaultId, data })
  }

  async updateIntegration(access: number): Promise<void> {
    const source = this.getIntegration()
    if (source) await this.saveAndRun({ ...source, data: { ...source.data, access } })
  }

  openPermissionsModal(): void {
    void this.context.modalStack.show({ component: namedModals.AppleCalendarPermissionsModal })
  }

  private async saveAndRun(source: Integration): Promise<void> {
    await useIntegrationStore().save(source)
    if (source.data?.access !== APPLE_FULL_ACCESS) return
    this.context.workers.integrations.emit(IntegrationsOperation.MANUAL_RUN, { id: source.id, vaultId: source.vaultId })
  }
}
