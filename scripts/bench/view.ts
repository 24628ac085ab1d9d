import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { AppServices } from '@/services'
import { exposeServices } from '../../tests/harness/exposeServices'
import { openFirstVault } from '../../tests/harness/openFirstVault'
import { type Application, startApplication } from '../../tests/harness/startApplication'
import type { Figure } from './Figure'
import { createYardstickVault, yardstickSize } from './yardstick/createYardstickVault'

let application: Application
let vault: string

interface WindowUnderTest {
  services: AppServices
}

/** Runs in the page, and ends when the sorted rows stand there, ready to be painted. */
async function openView(): Promise<number> {
  const { tabs } = (window as unknown as WindowUnderTest).services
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
    vault = await mkdtemp(join(tmpdir(), 'velnor-yardstick-'))
    await createYardstickVault(vault)
    application = await startApplication({ answers: { openDirectory: () => Promise.resolve(vault) } })
    await openFirstVault(application.page)
    await exposeServices(application.page)
    await application.page.waitForFunction(
      size => {
        const pages = (window as unknown as WindowUnderTest).services.entities.page.list()
        return pages.length >= size && pages.every(page => page.content || page.dailyDoc)
      },
      { timeout: 120_000, polling: 500 },
      yardstickSize,
    )
    await application.page.evaluate(openView)
  },
  measure: () => application.page.evaluate(openView),
  async finish() {
    await application.remove()
    await rm(vault, { recursive: true, force: true })
  },
}
export default view
