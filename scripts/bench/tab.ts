import { setTimeout as wait } from 'node:timers/promises'
import { figuresOfOneRun } from './yardstick/figuresOfOneRun'
import { awaitYardstickPages, openYardstickVault, type OpenYardstick } from './yardstick/openYardstickVault'
import { timeOpeningPage } from './yardstick/timeOpening'

const openTabs = 50

let yardstick: OpenYardstick
let opened = 0

const openNext = () => timeOpeningPage(yardstick.application.page, opened++)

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
      yardstick = await openYardstickVault()
      while (opened < openTabs) await openNext()
    },
    async measure() {
      await yardstick.application.restart()
      await awaitYardstickPages(yardstick.application)
      return { 'tab-first': await openAfterPause(), tab: await openAfterPause() }
    },
    finish: () => yardstick.remove(),
  },
)
