import type { Page } from 'puppeteer-core'
import type { App } from 'vue'
import type { AppServices } from '@/services'

declare global {
  interface Window {
    services: AppServices
  }
}

/** Puts the application's services within reach of `page.evaluate`. */
export async function exposeServices(page: Page): Promise<void> {
  await page.waitForFunction(() => '__vue_app__' in (document.querySelector('#app') ?? {}))
  await page.evaluate(() => {
    const { __vue_app__: app } = document.querySelector('#app') as unknown as { __vue_app__: App }
    const provided = app._context.provides as Record<symbol, AppServices>
    const key = Object.getOwnPropertySymbols(provided).find(symbol => symbol.description === 'services')!
    window.services = provided[key]!
  })
}
