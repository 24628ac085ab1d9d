import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { eventually } from './harness/eventually'
import { exposeServices } from './harness/exposeServices'
import { type Application, startApplication } from './harness/startApplication'

let application: Application
const openAddress = vi.fn<(address: string) => void>()
const confirm = vi.fn(() => Promise.resolve(false))

beforeAll(async () => {
  application = await startApplication({ answers: { openAddress, confirm } })
})
afterAll(() => application.remove())

test('a second start shows the first window, hands over its links and ends', async () => {
  const { page, profile } = application
  await page.evaluate(() => window.hostBridge!.minimize())
  await eventually(async () => expect(await page.evaluate(() => document.visibilityState)).toBe('hidden'))

  const received = page.evaluate(
    () => new Promise(resolve => window.hostBridge!.on('received-link', (...data) => resolve(data))),
  )
  const second = await startApplication({ profile, links: [`velnor://${btoa('integration-success')}`] })
  expect(await second.ended).toBe('second')
  expect(await page.evaluate(() => document.visibilityState)).toBe('visible')
  expect(await received).toEqual(['integration-success'])
})

test('whatever leads outside opens outside, and only the web does so unasked', async () => {
  const { page } = application
  await page.evaluate(() => {
    const open = (address: string, target: string) => {
      const link = document.body.appendChild(document.createElement('a'))
      Object.assign(link, { href: address, target }).click()
    }
    open('https://example.org/link', '')
    open('https://example.org/new', '_blank')
    open('file:///etc/passwd', '_blank')
    open('ssh://example.org', '_blank')
    open('Beside this page.md', '_blank')
    window.open('https://example.org/script')
    location.href = 'https://example.org/address'
  })
  await eventually(() => expect(openAddress).toHaveBeenCalledTimes(4))
  expect(openAddress.mock.calls.flat().sort()).toEqual(
    ['address', 'link', 'new', 'script'].map(name => `https://example.org/${name}`),
  )
  expect(confirm).toHaveBeenCalledOnce()
  expect(new URL(page.url()).host).toBe('velnor.localhost')
  expect(await page.browser().pages()).toHaveLength(1)
})

test('keys and drops for which the application has no use do not fall to the browser', async () => {
  const isLeftToBrowser = await application.page.evaluate(() => {
    const input = document.body.appendChild(document.createElement('input'))
    const left = (event: Event, target: Element = document.body) => target.dispatchEvent(event)
    const press = (key: string, { target, ...more }: { shiftKey?: boolean; code?: string; target?: Element } = {}) =>
      left(new KeyboardEvent('keydown', { key, ctrlKey: true, bubbles: true, cancelable: true, ...more }), target)
    const drop = (target: Element, ...data: [string, string] | [File]) => {
      const dataTransfer = new DataTransfer()
      dataTransfer.items.add(...(data as [string, string]))
      return left(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }), target)
    }
    return {
      newWindow: press('n'),
      clearData: press('Delete', { shiftKey: true }),
      inspect: press('C', { shiftKey: true }),
      copy: press('c'),
      copyInGreek: press('ψ', { code: 'KeyC' }),
      saveInHindi: press('\u0947', { code: 'KeyS' }),
      deleteWord: press('Delete'),
      selectWindow: press('a'),
      selectText: press('a', { target: input }),
      link: drop(document.body, 'https://example.org', 'text/uri-list'),
      file: drop(input, new File([''], 'a.html')),
      text: drop(input, 'words', 'text/plain'),
    }
  })
  expect(isLeftToBrowser).toEqual({
    newWindow: false,
    clearData: false,
    inspect: false,
    copy: true,
    copyInGreek: true,
    saveInHindi: false,
    deleteWord: true,
    selectWindow: false,
    selectText: true,
    link: false,
    file: false,
    text: true,
  })
})

test('an image from outside is let through to its server', async () => {
  const outcome = await application.page.evaluate(
    () =>
      new Promise(resolve => {
        const image = new Image()
        image.onload = image.onerror = event => resolve((event as Event).type)
        // Nobody answers there.
        image.src = 'https://127.0.0.1:1/image.png'
      }),
  )
  expect(outcome).toBe('error')
})

test('settings, size and place of the window outlive it', async () => {
  const { page } = application
  const session = await page.createCDPSession()
  const { windowId } = await session.send('Browser.getWindowForTarget')
  await session.send('Browser.setWindowBounds', { windowId, bounds: { left: 40, top: 30, width: 900, height: 700 } })
  await page.evaluate(() => window.hostBridge!.store.set('platformOptions.windowsTray', false))
  const isClosed = new Promise(resolve => page.once('close', resolve))
  await page.evaluate(() => window.hostBridge!.close())
  // The host begins to end with its window; a browser that has gone tells of no page any more.
  await Promise.race([isClosed, application.ended])

  // A start that comes while the last one is still ending takes its place.
  const { ended } = application
  expect(await application.start()).toBe(true)
  expect(await ended).toBe('quit')
  const seen = await application.page.evaluate(() => ({
    bounds: [screenX, screenY, outerWidth, outerHeight],
    setting: window.hostBridge!.store.get('platformOptions'),
  }))
  expect(seen).toEqual({ bounds: [40, 30, 900, 700], setting: { windowsTray: false } })
})

test('a maximized window comes back maximized', async () => {
  const isMaximized = () => application.page.evaluate(() => window.hostBridge!.isWindowMaximized())
  await application.page.evaluate(() => window.hostBridge!.maximize())
  await eventually(async () => expect(await isMaximized()).toBe(true))
  await application.page.evaluate(() => window.hostBridge!.minimize())
  await eventually(async () => expect(await isMaximized()).toBe(false))
  await application.restart()
  expect(await isMaximized()).toBe(true)
})

/** As if something were on its way to the database for so long. */
async function saveFor(milliseconds: number): Promise<void> {
  await exposeServices(application.page)
  await application.page.evaluate(time => {
    const end = Date.now() + time
    Object.defineProperty(window.services.workers.database, 'isSaving', { get: () => Date.now() < end })
  }, milliseconds)
}

test('a window leaves the screen at once, and closes only when its page has saved', async () => {
  await saveFor(2000)
  const session = await application.page.createCDPSession()
  const began = Date.now()
  const closed = application.quit()
  await eventually(async () => {
    const { bounds } = await session.send('Browser.getWindowForTarget')
    expect(bounds.windowState).toBe('minimized')
  })
  await closed
  expect(Date.now() - began).toBeGreaterThan(2000)
  await application.start()
})

test('a window that cannot save asks before it closes, and can be kept', async () => {
  const { page } = application
  await saveFor(Infinity)
  // It asks only after a while, which passes ten times as fast.
  await page.evaluate(() => {
    const { now } = Date
    const began = now()
    Date.now = () => began + (now() - began) * 10
  })
  const ended = vi.fn()
  void application.ended.then(ended)

  void application.quit()
  await page.locator('::-p-text(Keep Open)').click()
  await page.waitForSelector('::-p-text(Keep Open)', { hidden: true })
  await wait(1500)
  expect(ended).not.toHaveBeenCalled()

  void application.quit()
  await page.locator('::-p-text(Close and Lose Changes)').click()
  expect(await application.ended).toBe('quit')
  await application.start()
})

test('a start while a closed window still saves brings that back', async () => {
  const { page, profile } = application
  await saveFor(3000)
  const session = await page.createCDPSession()
  const stateOfWindow = async () => (await session.send('Browser.getWindowForTarget')).bounds.windowState
  await page.close({ runBeforeUnload: true })
  await eventually(async () => expect(await stateOfWindow()).toBe('minimized'))

  const second = await startApplication({ profile })
  expect(await second.ended).toBe('second')
  expect(await stateOfWindow()).not.toBe('minimized')
  // It stays once all is saved.
  await wait(3000)
  expect(await page.evaluate(() => Boolean(window.hostBridge))).toBe(true)
})
