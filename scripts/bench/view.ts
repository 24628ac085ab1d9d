/*
 * Times opening the list of all pages, once fresh after a restart and once again. The runs share
 * one application, which `prepare` opens on the yardstick vault and `finish` removes. Each opening
 * follows a pause of half a second and ends by closing the tab.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { Application } from '../../tests/harness/startApplication'
import { figuresOfOneRun } from './yardstick/figuresOfOneRun'
import { awaitYardstickPages } from './yardstick/openYardstickVault'
import { reopenYardstickVault } from './yardstick/reopenYardstickVault'
import { timeOpening } from './yardstick/timeOpening'

let application: Application

/** Opens the sorted list of all pages, and leaves it again. */
async function openView(): Promise<number> {
  const { page } = application
  await wait(500)
  const time = await timeOpening(page, { entityId: 'all_pages', type: 'view' }, '.page-list .page-row')
  await page.evaluate(() => window.services.tabs.closeTabsByEntityId('all_pages'))
  return time
}

export default figuresOfOneRun(
  [
    { name: 'view', unit: 'ms', aim: { atMost: 30 } },
    { name: 'view-first', unit: 'ms', aim: { atMost: 70 } },
  ],
  {
    runs: 5,
    async prepare() {
      application = await reopenYardstickVault()
    },
    async measure() {
      await application.restart()
      await awaitYardstickPages(application)
      // The properties are evaluated in the order written, so `view-first` must stay in front to
      // get the first opening.
      return { 'view-first': await openView(), view: await openView() }
    },
    finish: () => application.remove(),
  },
)
