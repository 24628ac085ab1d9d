import { createApp } from 'vue'
import { createPinia } from 'pinia'
import { AppEventBus } from '@/bus/AppEventBus'
import { installServices, type AppServices } from '@/services'
import { ContextMenuService } from '../contextMenu/ContextMenuService'
import { DropdownService } from '../dropdown/DropdownService'
import { ModalStack } from '../modal/ModalStack'
import '../theme.css'
import Gallery from './Gallery.vue'

/** Every control in every state, side by side. Only the development server has this page. */
const services = {
  events: new AppEventBus(),
  dropdown: new DropdownService(),
  contextMenu: new ContextMenuService(),
  modalStack: new ModalStack(),
  shortcutsManager: {
    enableNamespace: () => {},
    disableNamespace: () => {},
    getTooltipKeys: (keybind: string) =>
      keybind
        .toLowerCase()
        .split('+')
        .map(key => (key === 'meta' ? (window.config.os === 'mac' ? 'cmd' : 'ctrl') : key)),
  },
} as unknown as AppServices

window.config = { os: new URLSearchParams(location.search).has('mac') ? 'mac' : 'linux' } as typeof window.config

const app = createApp(Gallery)
app.use(createPinia())
installServices(app, services)
app.mount('#gallery')
