import { openDatabasePage } from './databasePage/openDatabasePage'
import type { Figure } from './Figure'

const pages = 10_000

let database: Awaited<ReturnType<typeof openDatabasePage>>

const bulkSave: Figure = {
  name: 'bulk-save',
  unit: 'ms',
  aim: { timesFloor: 1.6 },
  runs: 5,
  async prepare() {
    database = await openDatabasePage()
    await database.page.evaluate(() => window.databasePage.open())
    await database.page.evaluate(() => window.databasePage.save(100))
  },
  measure: () => database.page.evaluate(count => window.databasePage.save(count), pages),
  measureFloor: () => database.page.evaluate(count => window.databasePage.saveBare(count), pages),
  finish: () => database.close(),
}
export default bulkSave
