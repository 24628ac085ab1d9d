import { exposeServices } from '../../tests/harness/exposeServices'
import { openFirstVault } from '../../tests/harness/openFirstVault'
import { startApplication } from '../../tests/harness/startApplication'
import { JiraStandIn } from '../../tests/standIns/JiraStandIn'
import type { Figure } from './Figure'
import { scrollAndFilter } from './lists/scrollAndFilter'

const size = 5000

/** Runs in the page. */
async function connect(accessToken: string): Promise<void> {
  const { jira, vault } = window.services.entities
  const credentials = { accessToken, refreshToken: '', expiryDate: Date.now() + 3600_000 }
  await jira.createIntegration({ vaultId: vault.active!.id, credentials })
  jira.manageIntegration(jira.getIntegration()!.id)
}

/** Scrolling through thousands of issues, and filtering them letter by letter. */
const jiraList: Figure = {
  name: 'jira-list',
  unit: 'ms',
  aim: { atMost: 32 },
  runs: 1,
  async measure() {
    const jira = await new JiraStandIn().start()
    const people = ['ann', 'bob', 'cleo', null]
    for (let number = 1; number <= size; number++) jira.add(`MARS-${number}`, { assignee: people[number % 4] })
    const application = await startApplication({ config: { jiraApiUrl: jira.url } })
    try {
      const { page } = application
      await openFirstVault(page)
      await exposeServices(page)
      await page.evaluate(connect, jira.accessToken)
      await page.locator('[aria-label="Jira projects"] ::-p-text(Mars rover)').click()
      await page.locator('button::-p-text(Save)').click()
      await page.evaluate(() =>
        window.services.modalStack.hideAll().then(() => window.services.entities.jira.openJiraTab()),
      )
      await page.waitForSelector(`.jira-page-header ::-p-text("${size} issues")`, { timeout: 120_000 })
      await page.locator('.jira-tab [aria-label="Search issues"]').click()
      await page.waitForSelector('.jira-tab input')
      return await page.evaluate(scrollAndFilter, '.jira-tab', ['task mars-4321', 'bob 12'])
    } finally {
      jira.stop()
      await application.remove()
    }
  },
}
export default jiraList
