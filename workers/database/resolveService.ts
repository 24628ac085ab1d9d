import type { SaveOptions } from '@/shared/records'
import type { Fields } from './base/BaseIndexedDB'
import type { AnyRepository, DatabaseController } from './DatabaseController'

/** The tables that others may ask, by the names that they use. */
export function resolveService(controller: DatabaseController, table: string): AnyRepository | null {
  const repositories: Record<string, unknown> = {
    documents: controller.Documents,
    events: controller.Events,
    integrations: controller.Integrations,
    vaults: controller.Vaults,
    users: controller.Users,
    projects: controller.Projects,
    localConfig: controller.LocalConfig,
    images: controller.Images,
    imageData: controller.ImageData,
    googleCalendarEvents: controller.GoogleCalendarEventsIndexedDB,
    integrationsData: controller.IntegrationsDataIndexedDB,
    integrationData: controller.IntegrationsDataIndexedDB,
    localConflicts: controller.LocalConflicts,
    _localConflicts: controller.LocalConflicts,
    views: controller.Views,
    sessionData: controller.SessionData,
    _sessionData: controller.SessionData,
    recoveryKeys: controller.RecoveryKeys,
    versions: controller.Versions,
    appSettings: controller.AppSettings,
  }
  if (Object.hasOwn(repositories, table)) return repositories[table] as AnyRepository
  console.warn(`[DatabaseWorker] resolveService ${table} not found`)
  return null
}

/** Folders can be archived with all that they hold. */
export interface ArchivingRepository {
  archive(vaultId: string, record: Fields<{ id: string }>, options?: SaveOptions): Promise<unknown>
}

export function canArchive(repository: object): repository is ArchivingRepository {
  return 'archive' in repository
}
