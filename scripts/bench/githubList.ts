import { exposeServices } from '../../tests/harness/exposeServices'
import { openFirstVault } from '../../tests/harness/openFirstVault'
import { type Application, startApplication } from '../../tests/harness/startApplication'
import { GithubStandIn } from '../../tests/standIns/GithubStandIn'
import type { Figure } from './Figure'

const size = 5000

/** Runs in the page. */
async function connect(token: string): Promise<void> {
  const { entities, modalStack } = window.services
  await entities.github.connectEnterprise('', token)
  await entities.github.setSyncedRepositories(['github_Repository/acme/app'])
  await modalStack.hideAll()
  await entities.github.openGithubTab()
}

/** Runs in the page: the window's work for each step, layout included. Answers the 95th percentile. */
async function scrollAndFilter(): Promise<number> {
  const list = document.querySelector('.github-tab .virtual-list')!
  const field = document.querySelector<HTMLInputElement>('.github-tab input')!
  const times: number[] = []
  async function time(act: () => void): Promise<void> {
    await new Promise(requestAnimationFrame)
    const before = performance.now()
    act()
    await Promise.resolve()
    list.getBoundingClientRect()
    times.push(performance.now() - before)
  }

  for (let step = 0; step < 40; step++) {
    await time(() => {
      list.scrollTop += 240
      list.dispatchEvent(new Event('scroll'))
    })
  }
  for (const text of ['item 4321', 'closed 12']) {
    for (let length = 1; length <= text.length; length++) {
      await time(() => {
        field.value = text.slice(0, length)
        field.dispatchEvent(new Event('input'))
      })
    }
  }
  return times.sort((a, b) => a - b)[Math.floor(times.length * 0.95)]!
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
    const application: Application = await startApplication({
      config: { githubApiUrl: github.url },
      answers: { openDirectory: () => Promise.resolve(application.folder) },
    })
    try {
      const { page } = application
      await openFirstVault(page)
      await exposeServices(page)
      await page.evaluate(connect, github.accessToken)
      await page.waitForSelector(`.github-page-header .count::-p-text("${size}")`, { timeout: 120_000 })
      await page.locator('[aria-label="Search issues"]').click()
      await page.waitForSelector('.github-tab input')
      return await page.evaluate(scrollAndFilter)
    } finally {
      github.stop()
      await application.remove()
    }
  },
}
export default githubList
