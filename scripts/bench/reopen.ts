import { exposeServices } from '../../tests/harness/exposeServices'
import type { Application } from '../../tests/harness/startApplication'
import { yardstickSize, yardstickTasks } from './yardstick/createYardstickVault'
import { figuresOfOneRun } from './yardstick/figuresOfOneRun'
import { reopenYardstickVault } from './yardstick/reopenYardstickVault'
import { timeOpeningPage } from './yardstick/timeOpening'

const restoredPage = 5432

let application: Application

/** Runs in the page. Answers when the restored page could be typed in, and when all pages were listed, and all tasks. */
async function watchStart(text: string, pages: number, tasks: number) {
  const { entities } = window.services
  const until = async (isThere: () => boolean | undefined, pause: number) => {
    while (!isThere()) await new Promise(resolve => setTimeout(resolve, pause))
    return Date.now()
  }

  const writableAt = await until(
    () => document.querySelector('.ProseMirror[contenteditable="true"]')?.textContent.includes(text),
    5,
  )
  let stall = 0
  const note = (entries: PerformanceEntry[]) => (stall = Math.max(stall, ...entries.map(({ duration }) => duration)))
  new PerformanceObserver(list => note(list.getEntries())).observe({ type: 'longtask' })
  const listedAt = await until(() => entities.page.list().length >= pages, 20)
  const completeAt = await until(() => entities.task.list().length >= tasks, 50)
  await new Promise(resolve => setTimeout(resolve, 500))
  return { writableAt, listedAt, completeAt, stall }
}

export default figuresOfOneRun(
  [
    { name: 'reopen', unit: 'ms', aim: { atMost: 1500 } },
    { name: 'listed', unit: 'ms', aim: { atMost: 2000 } },
    { name: 'reopen-all', unit: 'ms', aim: { atMost: 4500 } },
    // The browser tells only of stalls from 50 ms on.
    { name: 'reopen-stall', unit: 'ms', aim: { atMost: 100 } },
  ],
  {
    runs: 5,
    async prepare() {
      application = await reopenYardstickVault()
      await timeOpeningPage(application.page, restoredPage)
    },
    async measure() {
      await application.quit()
      const startedAt = Date.now()
      await application.start()
      await exposeServices(application.page)
      const text = `const page = ${restoredPage}`
      const { writableAt, listedAt, completeAt, stall } = await application.page.evaluate(
        watchStart,
        text,
        yardstickSize,
        yardstickTasks,
      )
      return {
        reopen: writableAt - startedAt,
        listed: listedAt - startedAt,
        'reopen-all': completeAt - startedAt,
        'reopen-stall': stall,
      }
    },
    finish: () => application.remove(),
  },
)
