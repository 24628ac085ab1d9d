/*
 * Mounts a Vue page that shows the controls with a small hand-made set of services. Only the parts
 * listed in the object exist, and the cast hides the rest from the type checker, so a control that
 * needs another service needs it added here. Pinia and the services are installed before the
 * mount, because components may ask for them as soon as they are set up.
 */
import { createApp } from 'vue'
import { createPinia } from 'pinia'
import { AppEventBus } from '@/bus/AppEventBus'
import { createEntities } from '@/entities/createEntities'
import { installServices, type AppServices } from '@/services'
import { ContextMenuService } from '@/ui/contextMenu/ContextMenuService'
import { DropdownService } from '@/ui/dropdown/DropdownService'
import { ModalStack } from '@/ui/modal/ModalStack'
import '@/ui/theme.css'
import '@/ui/base.css'
import Gallery from './Gallery.vue'

const os = new URLSearchParams(location.search).has('mac') ? 'mac' : 'linux'

/**
 * With `?mac` in the address 'meta+k' gives ['cmd', 'k'], otherwise ['ctrl', 'k'].
 */
function getTooltipKeys(keybind: string): string[] {
  const command = os === 'mac' ? 'cmd' : 'ctrl'
  return keybind.split('+').map(key => (key === 'meta' ? command : key))
}

/** Every control in every state, side by side. Only the development server has this page. */
const services = {
  config: { os },
  events: new AppEventBus(),
  dropdown: new DropdownService(),
  contextMenu: new ContextMenuService(),
  modalStack: new ModalStack(),
  workers: {},
  tracking: { activityPing: () => {} },
  utils: { isMac: os === 'mac' },
  shortcutsManager: { enableNamespace: () => {}, disableNamespace: () => {}, getTooltipKeys },
} as unknown as AppServices
// Set afterwards, because `createEntities` takes the services object itself.
services.entities = createEntities(services)

const app = createApp(Gallery)
app.use(createPinia())
installServices(app, services)
app.mount('#gallery')
