import { inject, type App, type InjectionKey } from 'vue'
import type { Router } from 'vue-router'
import type { RuntimeConfig } from '@/shared/config'

/**
 * The services of the window, under the short names by which everything asks for them. A service joins the
 * table beside its class:
 *
 *     declare module '@/services' {
 *       interface AppServices {
 *         tabs: TabsService
 *       }
 *     }
 *
 * Only the phone's own services are optional.
 */
export interface AppServices {
  config: RuntimeConfig
  router: Router
}

const servicesKey: InjectionKey<AppServices> = Symbol('services')

/** Services call each other through this one object, so their order of creation does not matter. */
export function installServices(app: App, services: AppServices): void {
  app.provide(servicesKey, services)
}

/** In components and in stores. */
export function useServices(): AppServices {
  const services = inject(servicesKey)
  if (!services) throw new Error('The services of the window are not installed')
  return services
}
