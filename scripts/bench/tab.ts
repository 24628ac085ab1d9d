import type { AppServices } from '@/services'
import { openFirstVault } from '../../tests/harness/openFirstVault'
import { type Application, startApplication } from '../../tests/harness/startApplication'
import type { Figure } from './Figure'

let application: Application
let opened = 0

const openTabs = 50
const runs = 15
const files = Object.fromEntries(
  Array.from({ length: openTabs + runs }, (_, index) => [`Page ${index}.md`, `Text of Page ${index}.`]),
)

interface WindowUnderTest {
  services: AppServices
}
interface Context {
  provides: Record<symbol, unknown>
}

/** Runs in the page, whose application knows its services. */
function findServices(): void {
  const { __vue_app__: app } = document.getElementById('app') as unknown as { __vue_app__: { _context: Context } }
  const { provides } = app._context
  const services = Object.getOwnPropertySymbols(provides)
    .map(symbol => provides[symbol] as AppServices)
    .find(provided => 'serviceRegistry' in provided)
  Object.assign(window, { services })
}

/** Runs in the page, and ends when the page of the new tab stands there, ready to be painted. */
async function openPage(title: string): Promise<number> {
  const { services } = window as unknown as WindowUnderTest
  const page = services.entities.page.list().find(candidate => candidate.title === title)!
  const tab = services.tabs.createNewTabObject(page.id, 'document')

  const start = performance.now()
  const isShown = new Promise<void>(resolve => {
    const observer = new MutationObserver(() => {
      if (!document.querySelector('.tab-content .ProseMirror')?.textContent.includes(`Text of ${title}.`)) return
      observer.disconnect()
      resolve()
    })
    observer.observe(document.querySelector('.tabs-content')!, { childList: true, subtree: true })
  })
  await services.tabs.openTab(tab, null, { openInNewTab: true, shouldActivate: true })
  await isShown
  document.body.getBoundingClientRect()
  return performance.now() - start
}

const openNext = () => application.page.evaluate(openPage, `Page ${opened++}`)

const tab: Figure = {
  name: 'tab',
  unit: 'ms',
  aim: { atMost: 16 },
  runs,
  async prepare() {
    application = await startApplication({
      files,
      answers: { openDirectory: () => Promise.resolve(application.folder) },
    })
    await openFirstVault(application.page)
    await application.page.evaluate(findServices)
    await application.page.waitForFunction(
      count => (window as unknown as WindowUnderTest).services.entities.page.list().length > count,
      {},
      openTabs + runs,
    )
    while (opened < openTabs) await openNext()
  },
  measure: openNext,
  finish: () => application.remove(),
}
export default tab
