import type { AppServices } from '@/services'
import { namedModals, windowPlaces } from '@/ui/namedScreens'
import { preloadComponent } from '@/ui/shownComponent'
import { CommandManager } from './commands/CommandManager'

/** The search bar of the header, the full search, and the commands that both find. */
export function installSearch(services: AppServices): void {
  services.commandManager = new CommandManager(services)
  windowPlaces.quickSearch = () => import('./bar/SearchComponent.vue')
  namedModals.SearchModal = () => import('./modal/SearchModal.vue')

  services.readiness.onAppReady(() => {
    services.commandManager.indexCommands()
    // People type on at once after the shortcut. While the field is being fetched, their letters would go to the page.
    setTimeout(() => void Promise.allSettled([windowPlaces.quickSearch, namedModals.SearchModal].map(preloadComponent)))
  })
}
