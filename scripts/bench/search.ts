/*
 * Measures how soon search is usable after a start, and how quickly it answers typing. Each run
 * quits and starts the same application, polls until the last page is found by its title and then
 * by its text, and afterwards types queries letter by letter into the search bar and the full
 * search. `prepare` sets `application` and `lastTitle`, which the runs read. The functions handed
 * to the page reach the program through `window.services`, so the services are exposed after the
 * start, before the first query.
 */
import type { KeyInput, Page } from 'puppeteer-core'
import type { SearchField } from '@/shared/bus/requests/search'
import { exposeServices } from '../../tests/harness/exposeServices'
import type { Application } from '../../tests/harness/startApplication'
import { figuresOfOneRun } from './yardstick/figuresOfOneRun'
import { awaitYardstickPages } from './yardstick/openYardstickVault'
import { reopenYardstickVault } from './yardstick/reopenYardstickVault'
import { vocabulary } from './yardstick/prose'

let application: Application
/** The pages are indexed in the order of their ids; this one comes last. */
let lastTitle: string

const barQueries = ['page 4711', 'page 23', '#label', 'tomorrow', 'settings', 'page 9000']
/** From the most frequent word to a rare one, and two words together. */
const textQueries = [0, 30, 90, 400, 3000, 20_000].map(rank => vocabulary[rank]!).concat('meeting plan', 'the garden')

/**
 * Sends the query anew, pausing 100 ms in between, until the service reports no indexing and the
 * last page is among the first 20 hits. It fails after two minutes.
 */
async function untilFound(page: Page, query: string, fields: SearchField[]): Promise<void> {
  await page.waitForFunction(
    async (query, fields, title) => {
      const { entities, serviceRegistry } = window.services
      const options = { activeVault: { id: entities.vault.active?.id ?? '' }, fields, limit: 20 }
      const response = await serviceRegistry.invoke('searchService', 'search query', { query, options })
      return !response?.isIndexing && response?.documents.some(hit => hit.title === title)
    },
    { timeout: 120_000, polling: 100 },
    query,
    fields,
    lastTitle,
  )
}

/** From the next key until the rows that it asked for stand there, ready to be painted. */
function timeNextKey(): { time: Promise<number> } {
  const { serviceRegistry } = window.services
  // Bound and kept, because the property is replaced below and must be put back once one search
  // has been timed.
  const forward = serviceRegistry.forward.bind(serviceRegistry)
  let start = 0
  // The event's own time stamp is on the clock of `performance.now()`, so a delay before the
  // handlers run is counted too. Capturing lets this listener run ahead of those on the input.
  addEventListener('keydown', ({ timeStamp }) => (start = timeStamp), { once: true, capture: true })
  const time = new Promise<number>(resolve => {
    serviceRegistry.forward = async (key, operation, payload) => {
      const reply = await forward(key, operation, payload)
      // Other requests pass through while the watch goes on waiting for a search.
      if (operation !== 'search query') return reply
      serviceRegistry.forward = forward
      // The message arrives as a task of its own, after the reply has been returned and the
      // promise callbacks waiting on it have run. Reading the rectangle then forces the layout, so
      // its cost is included.
      const { port1, port2 } = new MessageChannel()
      port1.onmessage = () => {
        document.body.getBoundingClientRect()
        resolve(performance.now() - start)
      }
      port2.postMessage(null)
      return reply
    }
  })
  return { time }
}

/** The 95th percentile of the letters, without the first `skipped` of each query. */
async function timeTyping(
  page: Page,
  openEvent: 'open-search' | 'open-full-search',
  queries: string[],
  skipped: number,
): Promise<number> {
  const times: number[] = []
  for (const query of queries) {
    await page.evaluate(name => window.services.events.emit(name), openEvent)
    await page.waitForSelector('[role=search] input:focus')
    for (const [place, letter] of [...query].entries()) {
      // As fast as people type.
      await new Promise(resolve => setTimeout(resolve, 80))
      // The promise comes wrapped in an object: a bare one would be awaited here, before the key
      // that settles it is pressed.
      const watch = await page.evaluateHandle(timeNextKey)
      await page.keyboard.press(letter as KeyInput)
      const time = await watch.evaluate(({ time }) => time)
      if (place >= skipped) times.push(time)
    }
    await page.keyboard.press('Escape')
    await page.waitForSelector('[role=search]', { hidden: true })
  }
  // The nearest rank: the bar queries have 47 letters, 47 × 0.95 is 44.65, rounded up 45, so the
  // 45th smallest time is taken and the two slowest are left out.
  return times.sort((first, second) => first - second)[Math.ceil(times.length * 0.95) - 1]!
}

async function measure() {
  await application.quit()
  const start = performance.now()
  await application.start()
  const { page } = application
  await exposeServices(page)
  await untilFound(page, lastTitle, ['title'])
  const titles = performance.now() - start
  // `const` stands in the code block of a yardstick page, not in its title. The clock runs on from
  // the same start, so this figure includes the one for titles.
  await untilFound(page, `const ${lastTitle}`, ['title', 'content'])
  const texts = performance.now() - start

  await awaitYardstickPages(application)
  return {
    'search-ready': titles,
    'search-texts': texts,
    find: await timeTyping(page, 'open-search', barQueries, 0),
    'find-text': await timeTyping(page, 'open-full-search', textQueries, 2),
  }
}

export default figuresOfOneRun(
  [
    { name: 'search-ready', unit: 'ms', aim: { atMost: 2000 } },
    { name: 'search-texts', unit: 'ms', aim: { atMost: 8000 } },
    { name: 'find', unit: 'ms', aim: { atMost: 32 } },
    { name: 'find-text', unit: 'ms', aim: { atMost: 50 } },
  ],
  {
    runs: 3,
    async prepare() {
      application = await reopenYardstickVault()
      lastTitle = await application.page.evaluate(() => {
        const pages = window.services.entities.page.list().filter(({ dailyDoc }) => !dailyDoc)
        return pages.reduce((last, page) => (page.id > last.id ? page : last)).title
      })
    },
    measure,
    finish: () => application.remove(),
  },
)
