import type { App } from 'vue'
import { AppEventBus } from '@/bus/AppEventBus'
import { AppReadiness } from '@/bus/AppReadiness'
import { connectWorkers } from '@/bus/connectWorkers'
import { registerAdapters } from '@/bus/registerAdapters'
import { reportCrashes } from '@/bus/reportCrashes'
import { ServiceRegistry } from '@/bus/ServiceRegistry'
import type { WorkerThreads } from '@/bus/startWorkers'
import { CalendarUtils } from '@/calendar/CalendarUtils'
import { EventUtils } from '@/calendar/EventUtils'
import { installCalendar } from '@/calendar/installCalendar'
import { installEmbeds } from '@/editor/embeds/installEmbeds'
import { installEncryption } from '@/encryption/installEncryption'
import { createEntities } from '@/entities/createEntities'
import { installIntegrations } from '@/integrations/installIntegrations'
import { IntegrationUtils } from '@/integrations/IntegrationUtils'
import { installOnboarding } from '@/onboarding/installOnboarding'
import { installPages } from '@/pages/installPages'
import { PageListUtils } from '@/pages/lists/PageListUtils'
import { PageOperations } from '@/pages/operations/PageOperations'
import { installSearch } from '@/search/installSearch'
import { installServices, type AppServices } from '@/services'
import { installSettings } from '@/settings/installSettings'
import type { RuntimeConfig } from '@/shared/config'
import { installShell } from '@/shell/installShell'
import { NotificationService } from '@/ui/notifications/NotificationService'
import { createAppRouter } from '@/shell/router'
import { ShortcutsManager } from '@/shell/shortcuts/ShortcutsManager'
import { componentsRepository } from '@/shell/tabs/ComponentsRepository'
import { TabsService } from '@/shell/tabs/TabsService'
import { createAppStorage } from '@/storage/AppStorage'
import { storePaths } from '@/store/storePaths'
import { CloudService } from '@/store/account/CloudService'
import { TrackingService } from '@/tracking'
import { ContextMenuService } from '@/ui/contextMenu/ContextMenuService'
import { DropdownService } from '@/ui/dropdown/DropdownService'
import { ModalStack } from '@/ui/modal/ModalStack'
import { PaneService } from '@/ui/pane/PaneService'
import { createUtils } from '@/utilities'

/** Makes everything that screens ask for by name. */
export function createServices(app: App, config: RuntimeConfig, threads: WorkerThreads): AppServices {
  const services = { config } as AppServices
  installServices(app, services)

  services.crashReporter = reportCrashes(app, config)
  services.serviceRegistry = new ServiceRegistry()
  services.events = new AppEventBus()
  services.readiness = new AppReadiness()
  registerAdapters(services, storePaths)
  services.workers = connectWorkers(threads, services, config)

  services.cloudService = new CloudService(services)
  services.appStorage = createAppStorage()
  services.dropdown = new DropdownService()
  services.contextMenu = new ContextMenuService()
  services.modalStack = new ModalStack()
  services.pane = new PaneService()
  services.notification = new NotificationService()
  services.shortcutsManager = new ShortcutsManager(services)
  services.tracking = new TrackingService(services)
  services.componentsRepository = componentsRepository
  componentsRepository.initialize(services)
  services.tabs = new TabsService(services)
  services.entities = createEntities(services)
  services.utils = createUtils(services, {
    page: new PageOperations(services),
    pageList: new PageListUtils(services),
    calendar: new CalendarUtils(services),
    event: new EventUtils(services),
    integrations: new IntegrationUtils(),
  })
  services.router = createAppRouter(services)
  services.tracking.trackPageVisits(services.router)
  installShell(services)
  installOnboarding(services)
  installEncryption(services, () => threads.encryption.start?.())
  installPages(services)
  installSearch(services)
  installCalendar()
  installEmbeds()
  installIntegrations(services)
  installSettings(services)
  return services
}
