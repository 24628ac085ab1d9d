import { setTimeout as wait } from 'node:timers/promises'
import { figuresOfOneRun } from './yardstick/figuresOfOneRun'
import { awaitYardstickPages, openYardstickVault, type OpenYardstick } from './yardstick/openYardstickVault'
import { timeOpening } from './yardstick/timeOpening'

let yardstick: OpenYardstick

/** Opens the sorted list of all pages, and leaves it again. */
async function openView(): Promise<number> {
  const { page } = yardstick.application
  await wait(500)
  const time = await timeOpening(page, { entityId: 'all_pages', type: 'view' }, '.page-list .page-row')
  await page.evaluate(() => window.services.tabs.closeTabsByEntityId('all_pages'))
  return time
}

export default figuresOfOneRun(
  [
    { name: 'view', unit: 'ms', aim: { atMost: 16 } },
    { name: 'view-first', unit: 'ms', aim: { atMost: 50 } },
  ],
  {
    runs: 5,
    async prepare() {
      yardstick = await openYardstickVault()
    },
    async measure() {
      await yardstick.application.restart()
      await awaitYardstickPages(yardstick.application)
      return { 'view-first': await openView(), view: await openView() }
    },
    finish: () => yardstick.remove(),
  },
)
