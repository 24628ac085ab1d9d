import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { availableParallelism, loadavg, tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { findBrowser } from '../host/shell/chromium/findBrowser'
import { hasTestDesktop } from '../scripts/setup/provideTestDesktop.mjs'
import { eventually } from './harness/eventually'
import { exposeServices } from './harness/exposeServices'
import { openFirstVault } from './harness/openFirstVault'
import { type Application, startApplication } from './harness/startApplication'
import { TestDesktop } from './harness/TestDesktop'

const OTHER = 'Another program'

test.skipIf(!hasTestDesktop())(
  'the window has the colour of its theme from the first pixel on, and stays in sight',
  async () => {
    const desktop = await TestDesktop.start()
    const colors = await desktop.watchColor(700, 450)
    const application = await startApplication({ desktop })
    const { page } = application
    await page.waitForSelector('::-p-text(Get Started)')
    expect(colors.map(color => color.toString(16))).toEqual(['0', '16171a'])

    // Quick Capture opens now, as large as the window.
    await page.evaluate(() =>
      document.querySelector('#app')!.setAttribute('style', 'position: fixed; inset: 0; background: red'),
    )
    await page.evaluate(() => document.querySelector('#app')!.replaceChildren())
    const target = await page.browser().waitForTarget(each => each.url().endsWith('/quick-capture/'))
    await (await target.asPage()).waitForSelector('#app *')
    expect(colors.map(color => color.toString(16))).toEqual(['0', '16171a', 'ff0000'])
    await application.remove()
    desktop.end()
  },
)

test.skipIf(!hasTestDesktop())(
  'a page that is begun while the window is still dark is made, no window of the browser opens, and ours can be closed',
  { timeout: 60_000 },
  async () => {
    const desktop = await TestDesktop.start()
    const application = await startApplication({ desktop, files: { 'Errands.md': 'Nothing yet\n' } })
    await openFirstVault(application.page)
    await application.quit()

    const started = application.start()
    await eventually(() => desktop.xdotool('search', '--onlyvisible', '--class', 'velnor'))
    await desktop.xdotool('key', 'ctrl+n')
    await started
    await application.page.waitForSelector('[aria-label="Title"]:focus')
    const windows = await application.page.browser().pages()
    expect(windows.filter(window => !window.url().startsWith('http://velnor.localhost/'))).toEqual([])

    await application.quit()
    const closed = application.start().catch(() => false)
    await eventually(() => desktop.xdotool('search', '--onlyvisible', '--class', 'velnor'))
    await desktop.xdotool('key', 'alt+F4')
    await Promise.all([application.ended, closed])
    expect(await application.start()).toBe(true)
    await application.remove()
    desktop.end()
  },
)

describe.skipIf(!hasTestDesktop())('on a real display', { timeout: 180_000 }, () => {
  let desktop: TestDesktop
  let application: Application
  let capture: Page
  let otherProfile: string

  beforeAll(async () => {
    desktop = await TestDesktop.start()
    application = await startApplication({ desktop, files: { 'Errands.md': 'Nothing yet\n' } })
    await openFirstVault(application.page)

    otherProfile = await mkdtemp(join(tmpdir(), 'velnor-other-'))
    const page = `--app=data:text/html,<title>${OTHER}</title>`
    desktop.open(
      findBrowser()!,
      '--no-sandbox',
      '--no-first-run',
      '--disable-background-networking',
      // Else it asks for the password of the key ring, in a window above all others.
      '--password-store=basic',
      `--user-data-dir=${otherProfile}`,
      page,
    )
    await expectFocus(OTHER)
    await showCapture()
    // Its page may not hear the first one.
    await eventually(async () => {
      await desktop.xdotool('key', 'Escape')
      expect(await desktop.focused()).toBe(OTHER)
    })
  }, 180_000)
  afterAll(async () => {
    await application.remove()
    desktop.end()
    await rm(otherProfile, { recursive: true, force: true, maxRetries: 20 })
  })

  async function expectFocus(title: string): Promise<void> {
    await eventually(async () => expect(await desktop.focused()).toBe(title))
  }

  /**
   * On a busy machine its keys are bound half a minute after the start, and the window is made only when it is wanted. So
   * the keys are pressed again soon; the window follows in turn.
   */
  async function showCapture(): Promise<void> {
    const press = async () => {
      await desktop.xdotool('key', 'ctrl+shift+space')
      await vi.waitFor(async () => expect(await desktop.focused()).toBe('Quick Capture'), { timeout: 5000 })
    }
    await vi.waitFor(press, { timeout: 90_000 })
    const target = await application.page.browser().waitForTarget(each => each.url().endsWith('/quick-capture/'))
    capture = await target.asPage()
  }

  async function openCapture(): Promise<void> {
    if (!capture.isClosed()) await capture.waitForSelector('[contenteditable="true"]')
    await showCapture()
    await capture.waitForFunction(() => document.hasFocus() && document.activeElement?.matches('.ProseMirror'), {
      polling: 20,
    })
  }

  async function captureText(text: string): Promise<void> {
    await desktop.xdotool('type', text.replaceAll('\n', '\r'))
    await desktop.xdotool('key', 'ctrl+Return')
    await expectFocus(OTHER)
  }

  async function readToday(): Promise<string> {
    const days = join(application.folder, 'My Day')
    const [day] = (await readdir(days, { recursive: true })).filter(name => name.endsWith('.md'))
    return readFile(join(days, day!), 'utf8')
  }

  test('a line, a task and a page are captured over another program, which gets the focus back', async () => {
    await openCapture()
    await captureText('A thought\n[] buy milk\n\nnot the cheap one\n')
    await eventually(async () =>
      expect(await readToday()).toMatch(/A thought\s+- \[ \] buy milk\s+- not the cheap one\s*$/),
    )

    await openCapture()
    await desktop.xdotool('key', 'ctrl+2')
    await captureText('Garden\nPlant the beans')
    const garden = () => readFile(join(application.folder, 'Garden.md'), 'utf8')
    await eventually(async () => expect(await garden()).toContain('Plant the beans'))
  })

  test.each<{ name: string; copied: Record<string, string>; stored: RegExp }>([
    {
      name: 'a list below a table',
      copied: { 'text/plain': '| a |\n|---|\n\n- milk\n- [ ] call Ann' },
      stored: /\n\| a \|\n\\\|---\\\|\n+- milk\n- \[ \] call Ann\s*$/,
    },
    {
      name: 'the steps from a code editor',
      copied: { 'vscode-editor-data': '{"mode":"markdown"}', 'text/plain': '1. boil\n2. eat' },
      stored: /\n1\. boil\n2\. eat\s*$/,
    },
    {
      name: 'the table of a web page',
      copied: { 'text/html': '<table><tr><td>08:15<td><p>7</p><tr><td>09:15<td><img src="a.png">12</table>' },
      stored: /\n08:15 7\n+09:15 12\s*$/,
    },
  ])('$name can be pasted', async ({ copied, stored }) => {
    await openCapture()
    await capture.evaluate(data => {
      const clipboardData = new DataTransfer()
      for (const [type, text] of Object.entries(data)) clipboardData.setData(type, text)
      document.activeElement!.dispatchEvent(new ClipboardEvent('paste', { clipboardData, cancelable: true }))
    }, copied)
    await captureText('')
    await eventually(async () => expect(await readToday()).toMatch(stored))
  })

  test('what is cancelled stays in the window, and a capture outlives a reload of the main window', async () => {
    await openCapture()
    await desktop.xdotool('type', 'Half a')
    await desktop.xdotool('key', 'Escape')
    await expectFocus(OTHER)

    await openCapture()
    // It would begin another line.
    await desktop.xdotool('key', 'BackSpace', 'type', ' thought')
    await Promise.all([application.page.reload(), captureText('.')])
    await eventually(async () => expect(await readToday()).toContain('Half a thought.'))
  })

  test('the caret stays while another program has the focus, and when the text could not be stored', async () => {
    await openCapture()
    await desktop.xdotool('type', 'Ann: .')
    await desktop.xdotool('key', 'Left')
    await desktop.xdotool('search', '--name', OTHER, 'windowactivate')
    await expectFocus(OTHER)
    await desktop.xdotool('key', 'ctrl+shift+space')
    await expectFocus('Quick Capture')
    await desktop.xdotool('type', '55')

    await exposeServices(application.page)
    await application.page.evaluate(() =>
      Object.defineProperty(window.services.encryption, 'isVaultLocked', { value: true, configurable: true }),
    )
    await desktop.xdotool('key', 'ctrl+Return')
    await capture.waitForSelector('[role="alert"]')
    await application.page.evaluate(() => Reflect.deleteProperty(window.services.encryption, 'isVaultLocked'))
    await expectFocus('Quick Capture')
    await captureText('5')
    await eventually(async () => expect(await readToday()).toContain('Ann: 555.'))
  })

  test('an unfinished capture outlives its window', async () => {
    await openCapture()
    await desktop.xdotool('type', '[] call Ann')
    await desktop.xdotool('key', 'alt+F4')
    await expectFocus(OTHER)
    await eventually(() => expect(capture.isClosed()).toBe(true))

    await openCapture()
    await capture.waitForSelector('.task-item-content ::-p-text(call Ann)')
    await captureText('milk')
    await eventually(async () => expect(await readToday()).toMatch(/- \[ \] call Ann\s+\nmilk\s*$/))
  })

  test('an unfinished capture outlives a reload of its page, which no key begins', async () => {
    await openCapture()
    await desktop.xdotool('type', 'call Bo')
    await desktop.xdotool('key', 'F5', 'ctrl+r')
    await desktop.xdotool('type', ' soon')
    await capture.waitForSelector('.ProseMirror ::-p-text(call Bo soon)')
    await capture.reload()
    await capture.waitForSelector('.ProseMirror ::-p-text(call Bo soon)')
    await desktop.xdotool('key', 'Escape')
    await expectFocus(OTHER)
    await openCapture()
    await desktop.xdotool('key', 'BackSpace')
    await captureText('er')
    await eventually(async () => expect(await readToday()).toContain('call Bo sooner'))
  })

  test('it has the theme of the main window', async () => {
    await application.page.evaluate(`hostBridge.store.set('theme', 'LIGHT')`)
    await openCapture()
    await capture.waitForSelector('html.theme-light')
    await desktop.xdotool('key', 'Escape')
    await expectFocus(OTHER)
  })

  test('the window is shown within 100 ms of the keys', async ({ skip }) => {
    await capture.evaluate(`quickCaptureBridge.on('window-show', () => (document.body.dataset.shownAt = Date.now()))`)
    // Other tests run beside this one and can only make it slower, so its best time counts.
    let best = Infinity
    for (const end = Date.now() + 15_000; best >= 100 && Date.now() < end;) {
      await capture.waitForSelector('[contenteditable="true"]')
      const pressedAt = Date.now()
      await desktop.xdotool('key', '--delay', '0', 'ctrl+shift+space')
      const shownAt = await eventually(async () => {
        const time = await capture.evaluate(() => Number(document.body.dataset['shownAt']))
        expect(time).toBeGreaterThanOrEqual(pressedAt)
        return time
      })
      best = Math.min(best, shownAt - pressedAt)
      await expectFocus('Quick Capture')
      await desktop.xdotool('key', 'ctrl+shift+space')
      await expectFocus(OTHER)
    }
    const [load = 0] = loadavg()
    skip(best >= 100 && load > availableParallelism(), `${best} ms says nothing at a load of ${Math.round(load)}`)
    expect(best).toBeLessThan(100)
  })

  test('a reminder shows at its time, goes when its task is done, and a click on it opens the task', async () => {
    const shows = (count: string) =>
      eventually(async () => expect(await desktop.run('dunstctl', 'count', 'displayed')).toBe(count))
    await exposeServices(application.page)
    await application.page.waitForFunction(() => window.services.entities.vault.pagesLoaded)
    const due = Date.now() + 4000
    await application.page.evaluate(
      async start => {
        const { page, task } = window.services.entities
        const dates = { date: null, dateTime: new Date(start), timeZone: null }
        const tasks = ['Call <em>Ann</em>', 'Water the beans'].map(text =>
          task.createFromProperties({ id: crypto.randomUUID(), completed: false, text, start: dates }),
        )
        const { id } = page.list().find(({ title }) => title === 'Errands')!
        await page.saveToStore({ id, content: `<ul>${tasks.join('')}</ul>` })
      },
      due + 10 * 60_000,
    )

    await desktop.run('dunstctl', 'close-all')
    await shows('2')
    expect(Date.now()).toBeGreaterThanOrEqual(due)
    await application.page.evaluate(async () => {
      const { task } = window.services.entities
      await task.updateTask({ id: task.list().find(({ text }) => text.startsWith('Water'))!.id, completed: true })
    })
    await shows('1')
    await desktop.run('dunstctl', 'action')
    await application.page.waitForSelector('.ProseMirror ::-p-text(Ann)')
    await eventually(async () => expect(await desktop.focused()).not.toBe(OTHER))

    await shows('0')
    expect(await desktop.run('dunstctl', 'history')).toMatch(/"Due in 10 minutes"[^]*"Call Ann"[^]*"velnor"/)
  })

  test('keys that another program has taken are told', async () => {
    // The window manager switches windows with these.
    await application.page.evaluate(() => window.hostBridge!.setQCShortcut('', 'alt+tab'))
    await application.page.waitForSelector('::-p-text(Another program has the keys)')
  })

  test('the middle button pastes what is selected into a text, and not while it opens a page', async () => {
    const { page } = application
    const line = '.ProseMirror p'
    await page.locator('[role="treeitem"][title="Garden"] .name').click()
    await page.waitForSelector(`${line} ::-p-text(Plant the beans)`)
    await page.locator(line).click({ count: 2, offset: { x: 10, y: 10 } })
    await page.keyboard.press('End')
    await page.locator('[role="treeitem"][title="Errands"] .name').click({ button: 'middle' })
    await page.waitForSelector('[role="tab"][title="Errands"]')
    await page.locator(line).click({ button: 'middle' })
    await eventually(async () => expect(await page.$eval(line, text => text.textContent)).toBe('Plant the beansPlant'))
  })
})
