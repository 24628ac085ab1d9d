import { createApp } from 'vue'
import { dropBrowserKeys } from '@/shell/shortcuts/dropBrowserKeys'
import '@/ui/theme.css'
import '@/ui/base.css'
import { bridge } from './bridge'
import QuickCapturePage from './QuickCapturePage.vue'

dropBrowserKeys({ platform: 'desktop', ...bridge.config })
createApp(QuickCapturePage).mount('#app')
