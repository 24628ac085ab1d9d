import { createPinia } from 'pinia'
import { createApp } from 'vue'
import App from './App.vue'
import { createServices } from './createServices'
import './pages/document/registerDocumentTab'
import { useRootStore } from './store'
import { persistence } from './store/persistence'
import './ui/theme.css'
import './ui/base.css'

const app = createApp(App)
const pinia = createPinia().use(persistence)
app.use(pinia)

const services = createServices(app, window.config)
app.use(services.router)
void useRootStore().clientInit()
await services.router.isReady()
app.mount('#app')
services.readiness.markReady()
