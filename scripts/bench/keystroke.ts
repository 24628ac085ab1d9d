import { setTimeout as wait } from 'node:timers/promises'
import type { Browser, CDPSession, Page } from 'puppeteer-core'
import { openFirstVault } from '../../tests/harness/openFirstVault'
import { type Application, startApplication } from '../../tests/harness/startApplication'
import { startWebBrowser } from '../../tests/harness/startWebBrowser'
import type { Figure } from './Figure'

interface Field {
  page: Page
  session: CDPSession
}

let application: Application
/** The application closes pages of its own browser that it did not open. */
let bareBrowser: Browser
let editor: Field
/** The browser's own part in a key: the same elements and styles, and not one script. */
let bareField: Field

/** Of somebody who types fast. */
const betweenKeys = 60

const tasks = Array.from(
  { length: 500 },
  (_, index) => `- [${index % 3 ? ' ' : 'x'}] Ask number ${index} about the way`,
)
const sentence = 'A paragraph of **some** length, as people write them when nobody counts the words. '
const section = `## A part\n\n${sentence.repeat(8)}\n\n- one #label\n- [[Long page]]\n\n`
/** A hundred sections are 75 KB, and the tasks 17. */
const longPage = (sections: number) => `${section.repeat(sections)}\n${tasks.join('\n')}\n`

async function openField(page: Page, line: string): Promise<Field> {
  const session = await page.createCDPSession()
  await session.send('Performance.enable', { timeDomain: 'threadTicks' })
  await page.locator(line).click()
  return { page, session }
}

/** Runs in the page: all that it shows, for a page without scripts. */
function copyElements(): string {
  const styles = [...document.styleSheets].flatMap(({ cssRules }) => [...cssRules].map(({ cssText }) => cssText))
  const copy = document.documentElement.cloneNode(true) as HTMLElement
  for (const element of copy.querySelectorAll('script, link, style, meta')) element.remove()
  const style = document.createElement('style')
  style.textContent = styles.join('\n')
  copy.querySelector('head')!.append(style)
  return copy.outerHTML
}

/** In milliseconds: how long the thread of the page has been at work, with scripts, styles, layout and paint. */
async function workDone({ session }: Field): Promise<number> {
  const { metrics } = await session.send('Performance.getMetrics')
  return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000
}

async function timeKey(field: Field): Promise<number> {
  await field.page.bringToFront()
  await wait(betweenKeys)
  const before = await workDone(field)
  await field.page.keyboard.press('a')
  await wait(betweenKeys)
  return (await workDone(field)) - before
}

/** In a task, every key also asks for a date in its text. */
const keystrokeIn = (name: string, line: string, sections = 100): Figure => ({
  name,
  unit: 'ms',
  aim: { timesFloor: 1.25 },
  runs: 60,
  async prepare() {
    application = await startApplication({ files: { 'Long page.md': longPage(sections) } })
    const { page } = application
    await openFirstVault(page)
    await page.keyboard.down('Control')
    await page.keyboard.press('t')
    await page.keyboard.up('Control')
    await page.locator('.new-tab ::-p-text(Long page)').click()
    editor = await openField(page, line)
    await wait(3000)

    bareBrowser = await startWebBrowser()
    const barePage = await bareBrowser.newPage()
    const { innerWidth: width, innerHeight: height } = await page.evaluate(() => ({ innerWidth, innerHeight }))
    await barePage.setViewport({ width, height })
    await barePage.setContent(await page.evaluate(copyElements))
    bareField = await openField(barePage, line)
  },
  measure: () => timeKey(editor),
  measureFloor: () => timeKey(bareField),
  async finish() {
    await Promise.all([application.remove(), bareBrowser.close()])
  },
})
export default [
  keystrokeIn('keystroke', '.ProseMirror h2'),
  keystrokeIn('keystroke-task', '.task-text'),
  keystrokeIn('keystroke-long', '.ProseMirror h2', 400),
]
