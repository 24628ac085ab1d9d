import { createPinia } from 'pinia'
import { computed, createApp } from 'vue'
import App from './App.vue'
import type { WorkerThreads } from './bus/startWorkers'
import { createServices } from './createServices'
import { runsInBrowser } from './shared/platform'
import { fitPrintedTables } from './shell/fitPrintedTables'
import { keepForOffline } from './shell/keepForOffline'
import { useRootStore, useTabsStore } from './store'
import { persistence } from './store/persistence'
import { whenTrue } from './store/records/whenTrue'
import { takeEarlyKeys } from './ui/focus/heldKeys'
import { pasteInFieldsOnly } from './ui/focus/pasteInFieldsOnly'
import { trustComposedWords } from './ui/focus/trustComposedWords'
import { followTyping } from './ui/focus/typing'
import { undoInOwnField } from './ui/focus/undoInOwnField'
import { followFocus } from './ui/focus/writing'
import { dropSecondPress } from './ui/layers/dropSecondPress'
import { provideIdleCallbacks } from './ui/provideIdleCallbacks'
import { steadyClicks } from './ui/steadyClicks'
import './ui/theme.css'
import './ui/base.css'
import './shell/print.css'

/**
 * Builds the services and screens of the window, and shows the first one when there is something to show. `opened`
 * resolves when the vault that was open last stands there.
 */
export async function startWindow(threads: WorkerThreads): Promise<{ opened: Promise<void> }> {
  provideIdleCallbacks()
  trustComposedWords()
  followFocus()
  steadyClicks()
  dropSecondPress()
  followTyping()
  pasteInFieldsOnly()
  undoInOwnField()
  fitPrintedTables()
  const app = createApp(App)
  app.use(createPinia().use(persistence))

  const services = createServices(app, window.config, threads)
  if (services.utils.isMobile) await (await import('./mobile/installMobile')).installMobile(app, services)
  app.use(services.router)
  const opened = useRootStore().clientInit()
  await services.router.isReady()
  app.mount('#app')
  services.readiness.markReady()
  if (runsInBrowser(services.config)) {
    // It would hold up the first page.
    opened.then(keepForOffline).catch((error: unknown) => console.warn('Not kept for offline use', error))
  }
  // A vault that is locked while it opens waits for its passphrase, which has to be typed.
  const isShown = computed(() => useTabsStore().activeTab !== null || services.encryption.isLocked)
  takeEarlyKeys(Promise.race([opened, whenTrue(isShown)]))
  return { opened }
}
