import { exposeServices } from '../../tests/harness/exposeServices'
import { openFirstVault } from '../../tests/harness/openFirstVault'
import { startApplication } from '../../tests/harness/startApplication'
import { LinearStandIn } from '../../tests/standIns/linear/LinearStandIn'
import type { Figure } from './Figure'

const size = 5000

/** Runs in the page: the window's work for each change, layout included. Answers the median. */
async function sortAndGroup(): Promise<number> {
  const { linear } = window.services.entities
  const { id } = linear.getIntegrationViews()[0]!
  const times: number[] = []
  for (const groupBy of ['status', 'project', 'priority'] as const) {
    for (const sortBy of ['key', 'priority', 'status', 'updated', 'created'] as const) {
      await new Promise(requestAnimationFrame)
      const before = performance.now()
      const saved = linear.updateView(id, { groupBy, sortBy })
      await Promise.resolve()
      document.body.getBoundingClientRect()
      times.push(performance.now() - before)
      await saved
    }
  }
  return times.sort((a, b) => a - b)[Math.floor(times.length / 2)]!
}

/** Sorting and grouping thousands of issues anew. */
const linearList: Figure = {
  name: 'linear-list',
  unit: 'ms',
  aim: { atMost: 32 },
  runs: 1,
  async measure() {
    const linear = await new LinearStandIn().start()
    for (let index = 0; index < size; index++) {
      linear.add({ priority: index % 5, state: linear.states[index % 4], project: linear.projects[index % 3] })
    }
    const application = await startApplication({ config: { linearApiUrl: linear.url } })
    try {
      const { page } = application
      await openFirstVault(page)
      await exposeServices(page)
      await page.evaluate(accessToken => {
        const { entities } = window.services
        const vaultId = entities.vault.active!.id
        return entities.linear.createIntegration({ vaultId, credentials: { accessToken, expiryDate: '' } })
      }, linear.accessToken)
      await page.locator('.linear-teams label::-p-text(Engineering)').click()
      await page.locator('button::-p-text(Save)').click()
      await page.waitForSelector(`::-p-text("${size} Issues")`, { timeout: 120_000 })
      return await page.evaluate(sortAndGroup)
    } finally {
      linear.stop()
      await application.remove()
    }
  },
}
export default linearList
