import { exposeServices } from '../../tests/harness/exposeServices'
import { openFirstVault } from '../../tests/harness/openFirstVault'
import { startApplication } from '../../tests/harness/startApplication'
import { GithubStandIn } from '../../tests/standIns/GithubStandIn'
import type { Figure } from './Figure'
import { scrollAndFilter } from './lists/scrollAndFilter'

const size = 5000

/** Runs in the page. */
async function connect(token: string): Promise<void> {
  const { entities, modalStack } = window.services
  await entities.github.connectEnterprise('', token)
  await entities.github.setSyncedRepositories(['github_Repository/acme/app'])
  await modalStack.hideAll()
  await entities.github.openGithubTab()
}

/** Scrolling through thousands of issues, and filtering them letter by letter. */
const githubList: Figure = {
  name: 'github-list',
  unit: 'ms',
  aim: { atMost: 16 },
  runs: 3,
  async measure() {
    const github = await new GithubStandIn().start()
    while (github.items.length < size) github.add({ state: github.items.length % 2 ? 'open' : 'closed' })
    const application = await startApplication({ config: { githubApiUrl: github.url } })
    try {
      const { page } = application
      await openFirstVault(page)
      await exposeServices(page)
      await page.evaluate(connect, github.accessToken)
      await page.waitForSelector(`.github-page-header .count::-p-text("${size}")`, { timeout: 120_000 })
      await page.locator('[aria-label="Search issues"]').click()
      await page.waitForSelector('.github-tab input')
      return await page.evaluate(scrollAndFilter, '.github-tab', ['item 4321', 'closed 12'])
    } finally {
      github.stop()
      await application.remove()
    }
  },
}
export default githubList
