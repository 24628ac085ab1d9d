import type { Page } from 'puppeteer-core'
import type { TabType } from '@/shared/constants'

/** Opens a tab, and answers how long it took until what the selector finds stood there, ready to be painted. */
export function timeOpening(
  page: Page,
  tab: { entityId: string; type: TabType },
  selector: string,
  text = '',
): Promise<number> {
  return page.evaluate(
    async ({ entityId, type }, selector, text) => {
      const { tabs } = window.services
      const start = performance.now()
      const isShown = new Promise<void>(resolve => {
        const observer = new MutationObserver(() => {
          if (!document.querySelector(selector)?.textContent.includes(text)) return
          observer.disconnect()
          resolve()
        })
        observer.observe(document.querySelector('.tabs-content')!, { childList: true, subtree: true })
      })
      await tabs.openTab(tabs.createNewTabObject(entityId, type), null, { openInNewTab: true, shouldActivate: true })
      await isShown
      document.body.getBoundingClientRect()
      return performance.now() - start
    },
    tab,
    selector,
    text,
  )
}

/** The same for the page of the yardstick vault with this number. */
export async function timeOpeningPage(page: Page, number: number): Promise<number> {
  const entityId = await page.evaluate(
    title => window.services.entities.page.list().find(known => known.title === title)!.id,
    `Page ${number}`,
  )
  return timeOpening(page, { entityId, type: 'document' }, '.tab-content .ProseMirror', `const page = ${number}`)
}
