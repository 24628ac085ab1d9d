import type { Figure } from './Figure'
import { openYardstickVault, type OpenYardstick } from './yardstick/openYardstickVault'

let yardstick: OpenYardstick

/** Runs in the page, and ends when the sorted rows stand there, ready to be painted. */
async function openView(): Promise<number> {
  const { tabs } = window.services
  await tabs.openTab(tabs.createNewTabObject('new', 'new'))
  await new Promise(resolve => setTimeout(resolve, 200))

  const start = performance.now()
  const isShown = new Promise<void>(resolve => {
    const observer = new MutationObserver(() => {
      if (!document.querySelector('.page-list .page-row')) return
      observer.disconnect()
      resolve()
    })
    observer.observe(document.querySelector('.tabs-content')!, { childList: true, subtree: true })
  })
  await tabs.openTab(tabs.createNewTabObject('all_pages', 'view'))
  await isShown
  document.body.getBoundingClientRect()
  return performance.now() - start
}

const view: Figure = {
  name: 'view',
  unit: 'ms',
  aim: { atMost: 16 },
  runs: 15,
  async prepare() {
    yardstick = await openYardstickVault()
    for (let warmUp = 0; warmUp < 10; warmUp++) await yardstick.application.page.evaluate(openView)
  },
  measure: () => yardstick.application.page.evaluate(openView),
  finish: () => yardstick.remove(),
}
export default view
