import type { CDPSession } from 'puppeteer-core'
import { openFirstVault } from '../../tests/harness/openFirstVault'
import { type Application, startApplication } from '../../tests/harness/startApplication'
import type { Figure } from './Figure'

let application: Application
let session: CDPSession

/** Of somebody who types fast. */
const betweenKeys = 60

const tasks = Array.from(
  { length: 500 },
  (_, index) => `- [${index % 3 ? ' ' : 'x'}] Ask number ${index} about the way`,
)
const sentence = 'A paragraph of **some** length, as people write them when nobody counts the words. '
const section = `## A part\n\n${sentence.repeat(8)}\n\n- one #label\n- [[Long page]]\n\n`
const longPage = `${section.repeat(100)}\n${tasks.join('\n')}\n`

/** In milliseconds: how long the window's thread has been at work, with scripts, styles, layout and paint. */
async function workDone(): Promise<number> {
  const { metrics } = await session.send('Performance.getMetrics')
  return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000
}

/** In a task, every key also asks for a date in its text. */
const keystrokeIn = (name: string, line: string): Figure => ({
  name,
  unit: 'ms',
  aim: { atMost: 8 },
  runs: 60,
  async prepare() {
    application = await startApplication({ files: { 'Long page.md': longPage } })
    const { page } = application
    session = await page.createCDPSession()
    await session.send('Performance.enable', { timeDomain: 'threadTicks' })
    await openFirstVault(page)
    await page.keyboard.down('Control')
    await page.keyboard.press('t')
    await page.keyboard.up('Control')
    await page.locator('.new-tab ::-p-text(Long page)').click()
    await page.locator(line).click()
    await new Promise(resolve => setTimeout(resolve, 3000))
  },
  async measure() {
    const before = await workDone()
    await application.page.keyboard.press('a')
    await new Promise(resolve => setTimeout(resolve, betweenKeys))
    return (await workDone()) - before
  },
  finish: () => application.remove(),
})
export default [keystrokeIn('keystroke', '.ProseMirror h2'), keystrokeIn('keystroke-task', '.task-text')]
