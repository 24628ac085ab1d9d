import type { App } from 'vue'
import type { AppServices } from '@/services'
import { CloudOperation, DatabaseOperation, ServiceKey } from '@/shared/constants'
import { windowPlaces } from '@/ui/namedScreens'
import { preloadComponent } from '@/ui/shownComponent'
import { createLongpress } from '@/utilities'
import './mobile.css'
import { mobileRoutes } from './mobileRoutes'
import { createBrowserShell } from './shell/createBrowserShell'

const viewport = 'width=device-width, initial-scale=1, viewport-fit=cover, interactive-widget=resizes-content'

/** The phone's screens come in one piece, so that none is missing once the network is gone. */
export async function installMobile(app: App, services: AppServices): Promise<void> {
  const { config, events, readiness, router } = services
  document.querySelector('meta[name="viewport"]')?.setAttribute('content', viewport)

  services.nativeShell = config.isNativeApp
    ? (await import('./shell/createCapacitorShell')).createCapacitorShell(config)
    : createBrowserShell(services)
  services.nativeShell.on('resume', () => events.emit('app:resume'))
  services.checkOnlineStatus = () => checkOnlineStatus(services)

  app.directive('longpress', createLongpress(services.utils.haptics))
  for (const route of mobileRoutes(services)) router.addRoute(route)
  windowPlaces.taskDatePicker = () => import('./tasks/MobileTaskDatePicker.vue')

  // Loaded beforehand, since a sheet is measured when it opens.
  readiness.onAppReady(() => void preloadComponent(windowPlaces.taskDatePicker))
}

/** The phone may have slept, and then told nobody that its network came or went. */
async function checkOnlineStatus({ serviceRegistry, workers }: AppServices): Promise<void> {
  const isOnline = await serviceRegistry.invoke(ServiceKey.CLOUD, CloudOperation.IS_ONLINE)
  workers.database.emit(DatabaseOperation.EMIT, { event: isOnline === true ? 'network:online' : 'network:offline' })
}
