import { setTimeout as wait } from 'node:timers/promises'
import type { BrowserPage } from './BrowserPage'
import type { Parameters } from './BrowserPipe'

/** So long a page may go on saving before its window closes all the same. */
const longestSave = 10_000

/**
 * A page that still has something to save objects to being left, as on the web. Nobody is asked then: the page goes on
 * with its work and is left as soon as it no longer objects. This holds for every way to close or reload it.
 */
export function closeWhenSaved(page: BrowserPage): void {
  let navigation = 0
  let since = 0

  // A reload announces itself before the page is asked; closing does not.
  const onNavigation = ({ navigationType }: Parameters) => {
    if (navigationType !== 'sameDocument') navigation = Date.now()
  }
  page.on('Page.frameStartedNavigating', onNavigation)
  page.on('Page.frameRequestedNavigation', onNavigation)
  page.on('Page.frameNavigated', () => (since = 0))

  page.on('Page.javascriptDialogOpening', ({ type }) => {
    if (type !== 'beforeunload') return
    since ||= Date.now()
    const leave = Date.now() - navigation < 1000 ? 'Page.reload' : 'Page.close'
    const accept = Date.now() - since > longestSave
    void answer(accept, leave).catch((error: unknown) => console.error('The window could not be closed', error))
  })

  async function answer(accept: boolean, leave: string): Promise<void> {
    await page.send('Page.handleJavaScriptDialog', { accept })
    if (accept) return
    await wait(50)
    await page.send(leave)
  }
}
