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

async function openAfterPause(): Promise<number> {
  await wait(500)
  return openNext()
}

export default figuresOfOneRun(
  [
    { name: 'tab', unit: 'ms', aim: { atMost: 16 } },
    { name: 'tab-first', unit: 'ms', aim: { atMost: 50 } },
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
      return { 'tab-first': await openAfterPause(), tab: await openAfterPause() }
    },
    finish: () => application.remove(),
  },
)
