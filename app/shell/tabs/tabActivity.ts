import type { AppServices } from '@/services'
import { AnalyticsOperation, SearchOperation, ServiceKey, TabType } from '@/shared/constants'
import type { UnplacedTab } from '@/shared/records'
import { useDocumentStore, useVaultStore } from '@/store'

/** What other services learn from the use of tabs. */
export function createTabActivity(services: AppServices) {
  return {
    ping(operation: string): void {
      services.serviceRegistry.emit(ServiceKey.ANALYTICS, AnalyticsOperation.PING, operation)
    },

    opened({ type, entityId }: UnplacedTab): void {
      const kind =
        type === TabType.VIEW ? `view - ${services.entities.view.getViewById(entityId)?.type ?? 'Unknown'}` : type
      services.serviceRegistry.emit(ServiceKey.ANALYTICS, AnalyticsOperation.TRACK_EVENT, {
        eventType: 'tabs',
        properties: { action: 'open', type: kind },
      })
    },

    clicked(tab: UnplacedTab, action: 'Split' | 'Open In New Tab'): void {
      const sourceMeta = services.tracking.resolveSourceFromTab(tab)
      services.tracking.trackEventV2('Tabs', { action, source: 'Click', sourceMeta })
    },

    /** Search ranks pages higher that were in use lately. */
    shown({ type, entityId }: UnplacedTab): void {
      const vaultId = useVaultStore().activeVaultId
      const entity = type === TabType.DOCUMENT ? useDocumentStore().byId(entityId) : null
      if (!vaultId || !entity) return
      services.serviceRegistry.emit(ServiceKey.SEARCH, SearchOperation.INDEX_INTERACTION, { vaultId, entity })
    },
  }
}
