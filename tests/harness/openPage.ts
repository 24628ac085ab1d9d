import type { Page } from 'puppeteer-core'

/** In the active tab, as soon as the page is listed. Needs `exposeServices`. */
export async function openPage(page: Page, title: string): Promise<void> {
  await page.waitForFunction(
    async name => {
      const { entities, tabs } = window.services
      const found = entities.page.list().find(({ title, awaitsText }) => title === name && !awaitsText)
      if (found) await tabs.openTab(tabs.createNewTabObject(found.id, 'document'))
      // Until then keys are held for what opens, and some, such as Enter on a button, mean nothing when they are pressed again.
      await new Promise(resolve => setTimeout(resolve))
      return found && document.title.startsWith(name) && document.querySelector('.ProseMirror')
    },
    { polling: 100 },
    title,
  )
}
