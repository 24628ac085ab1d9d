import { createApp } from 'vue'
import '@/ui/theme.css'
import '@/ui/base.css'
import QuickCapturePage from './QuickCapturePage.vue'

createApp(QuickCapturePage).mount('#app')
