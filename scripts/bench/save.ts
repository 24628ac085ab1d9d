/*
 * Times one save of a page through the database worker of a running application. `prepare` starts
 * it with a single small file, waits until that page is listed and saves twenty times unmeasured.
 * Each measurement then saves once more in the same window, and `finish` removes the application.
 */
import { exposeServices } from '../../tests/harness/exposeServices'
import { openFirstVault } from '../../tests/harness/openFirstVault'
import { type Application, startApplication } from '../../tests/harness/startApplication'
import type { Figure } from './Figure'

let application: Application

/** Runs in the page: a page of the usual size with a changed text, from the request until it is committed. */
async function savePage(): Promise<number> {
  const { workers, entities } = window.services
  const page = entities.page.list().find(({ title }) => title === 'Plan')!
  // Eleven characters 360 times make about 4,000; the random number at the end keeps one save's
  // text different from the last.
  const content = `<p>${'Some words '.repeat(360)}${Math.random()}</p>`
  const start = performance.now()
  await workers.database.Documents.save(page.vaultId, { id: page.id, content })
  return performance.now() - start
}

const save: Figure = {
  name: 'save',
  unit: 'ms',
  aim: { atMost: 5 },
  runs: 51,
  async prepare() {
    application = await startApplication({ files: { 'Plan.md': 'Some text' } })
    await openFirstVault(application.page)
    await exposeServices(application.page)
    await application.page.waitForFunction(() =>
      window.services.entities.page.list().some(({ title }) => title === 'Plan'),
    )
    for (let warmUp = 0; warmUp < 20; warmUp++) await application.page.evaluate(savePage)
  },
  measure: () => application.page.evaluate(savePage),
  finish: () => application.remove(),
}
export default save
