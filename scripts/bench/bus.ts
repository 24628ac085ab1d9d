import type { AppServices } from '@/services'
import { type Application, startApplication } from '../../tests/harness/startApplication'
import type { Figure } from './Figure'

let application: Application

const requestsPerRun = 500

/** Runs in the page: the services are there for every component, so the application itself knows them. */
async function timeRequests(count: number): Promise<number> {
  const { __vue_app__: app } = document.getElementById('app') as unknown as { __vue_app__: { _context: Context } }
  const { provides } = app._context
  const services = Object.getOwnPropertySymbols(provides)
    .map(symbol => provides[symbol] as AppServices)
    .find(provided => 'serviceRegistry' in provided)!

  const payload = { vaultId: '', entity: [] }
  const start = performance.now()
  for (let request = 0; request < count; request++) {
    await services.serviceRegistry.invoke('utils', 'utils parse html to md', payload)
  }
  return (performance.now() - start) / count
}

interface Context {
  provides: Record<symbol, unknown>
}

const bus: Figure = {
  name: 'bus',
  unit: 'ms',
  aim: { atMost: 0.2 },
  runs: 9,
  async prepare() {
    application = await startApplication()
    await application.page.waitForSelector('#app:not(:has(#main-loader))')
    await application.page.evaluate(timeRequests, requestsPerRun)
  },
  measure: () => application.page.evaluate(timeRequests, requestsPerRun),
  finish: () => application.remove(),
}
export default bus
