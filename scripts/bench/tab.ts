/*
 * Times opening a page in a new tab, and going back to one opened shortly before, with at least
 * fifty tabs opened earlier. `opened` counts on through preparation and runs, so each new tab gets
 * a page not opened yet.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { Application } from '../../tests/harness/startApplication'
import { figuresOfOneRun } from './yardstick/figuresOfOneRun'
import { awaitYardstickPages } from './yardstick/openYardstickVault'
import { reopenYardstickVault } from './yardstick/reopenYardstickVault'
import { timeOpeningPage } from './yardstick/timeOpening'

const openTabs = 50

let application: Application
let opened = 0

const openNext = () => timeOpeningPage(application.page, opened++)

async function afterPause(open: () => Promise<number>): Promise<number> {
  await wait(500)
  return open()
}

export default figuresOfOneRun(
  [
    { name: 'tab', unit: 'ms', aim: { atMost: 45 } },
    { name: 'tab-back', unit: 'ms', aim: { atMost: 30 } },
  ],
  {
    runs: 5,
    async prepare() {
      application = await reopenYardstickVault()
      while (opened < openTabs) await openNext()
    },
    async measure() {
      await application.restart()
      await awaitYardstickPages(application)
      const tab = await afterPause(openNext)
      await afterPause(openNext)
      // If this run opened pages 50 and 51, `opened` is now 52, and 52 - 2 leads back to page 50.
      return { tab, 'tab-back': await afterPause(() => timeOpeningPage(application.page, opened - 2)) }
    },
    finish: () => application.remove(),
  },
)
