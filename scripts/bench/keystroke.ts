import { openFirstVault } from '../../tests/harness/openFirstVault'
import { type Application, startApplication } from '../../tests/harness/startApplication'
import type { Figure } from './Figure'

let application: Application

/** Of somebody who types fast. */
const betweenKeys = 60

const tasks = Array.from(
  { length: 500 },
  (_, index) => `- [${index % 3 ? ' ' : 'x'}] Ask number ${index} about the way`,
)
const sentence = 'A paragraph of **some** length, as people write them when nobody counts the words. '
const section = `## A part\n\n${sentence.repeat(8)}\n\n- one\n- two\n\n`
const longPage = `${section.repeat(100)}\n${tasks.join('\n')}\n`

/** Runs in the page. Resolves with the time from the next key until its letter is on the screen. */
function timeNextKey(): { time: Promise<number> } {
  const time = new Promise<number>(resolve => {
    const whenPressed = ({ timeStamp }: KeyboardEvent) => {
      requestAnimationFrame(() => {
        const { port1, port2 } = new MessageChannel()
        port1.onmessage = () => resolve(performance.now() - timeStamp)
        port2.postMessage(null)
      })
    }
    document.addEventListener('keydown', whenPressed, { once: true, capture: true })
  })
  return { time }
}

const keystroke: Figure = {
  name: 'keystroke',
  unit: 'ms',
  aim: { atMost: 16 },
  runs: 60,
  async prepare() {
    application = await startApplication({
      files: { 'Long page.md': longPage },
      answers: { openDirectory: () => Promise.resolve(application.folder) },
    })
    const { page } = application
    await openFirstVault(page)
    await page.keyboard.down('Control')
    await page.keyboard.press('t')
    await page.keyboard.up('Control')
    await page.locator('.new-tab ::-p-text(Long page)').click()
    await page.locator('.ProseMirror h2').click()
    await new Promise(resolve => setTimeout(resolve, 3000))
  },
  async measure() {
    const next = await application.page.evaluateHandle(timeNextKey)
    await application.page.keyboard.press('a')
    await new Promise(resolve => setTimeout(resolve, betweenKeys))
    return next.evaluate(({ time }) => time)
  },
  finish: () => application.remove(),
}
export default keystroke
