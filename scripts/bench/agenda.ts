import type { Pinia } from 'pinia'
import type { App } from 'vue'
import type { useTasksStore } from '@/store'
import { exposeServices } from '../../tests/harness/exposeServices'
import { openFirstVault } from '../../tests/harness/openFirstVault'
import { type Application, startApplication } from '../../tests/harness/startApplication'
import type { Figure } from './Figure'

const pages = 1000
const tasksOnPage = 20
const days = 100
const firstDay = new Date(2024, 0, 1)

let application: Application
let day = 0

const dayAfter = (count: number) => new Date(firstDay.getFullYear(), firstDay.getMonth(), firstDay.getDate() + count)

function pageOfTasks(page: number): string {
  return Array.from({ length: tasksOnPage }, (_, index) => {
    const start = dayAfter((page * tasksOnPage + index) % days).getTime()
    return `- [ ] Task ${index} of ${page} start:date:${start}\n`
  }).join('')
}

/** Runs in the page: what the calendar and the day's list ask for when another day is chosen. */
function readDay(date: number): { time: number; found: number } {
  const { __vue_app__: app } = document.querySelector('#app') as unknown as { __vue_app__: App }
  const { $pinia } = app.config.globalProperties as unknown as { $pinia: Pinia & { _s: Map<string, unknown> } }
  const tasks = $pinia._s.get('tasks') as ReturnType<typeof useTasksStore>
  const start = performance.now()
  const found = tasks.agenda(date).length
  tasks.review(date)
  return { time: performance.now() - start, found }
}

const agenda: Figure = {
  name: 'agenda',
  unit: 'ms',
  aim: { atMost: 16 },
  runs: 51,
  async prepare() {
    application = await startApplication({
      files: Object.fromEntries(Array.from({ length: pages }, (_, page) => [`Page ${page}.md`, pageOfTasks(page)])),
    })
    await openFirstVault(application.page)
    await exposeServices(application.page)
    const size = pages * tasksOnPage
    await application.page.waitForFunction(count => window.services.entities.task.list().length >= count, {}, size)
  },
  async measure() {
    const { time, found } = await application.page.evaluate(readDay, dayAfter(day++).getTime())
    if (found === 0) throw new Error('The day has no tasks')
    return time
  },
  finish: () => application.remove(),
}
export default agenda
