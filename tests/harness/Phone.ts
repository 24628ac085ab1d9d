import type { Browser, CDPSession, Page } from 'puppeteer-core'

const userAgents = {
  ios: 'Mozilla/5.0 (iPhone; CPU iPhone OS 18_0 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/18.0 Mobile/15E148 Safari/604.1',
  android:
    'Mozilla/5.0 (Linux; Android 15; K) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/130.0.0.0 Mobile Safari/537.36',
}

const screen = { width: 390, height: 844, isMobile: true, hasTouch: true }
const KEYBOARD_HEIGHT = 336

/** A phone's browser with a notch, worked by touch alone. */
export class Phone {
  private constructor(
    readonly page: Page,
    readonly session: CDPSession,
    private readonly os: keyof typeof userAgents,
  ) {}

  static async open(browser: Browser, os: keyof typeof userAgents, url: string): Promise<Phone> {
    const page = await (await browser.createBrowserContext()).newPage()
    await page.emulate({ userAgent: userAgents[os], viewport: screen })
    const session = await page.createCDPSession()
    if (os === 'ios') await session.send('Emulation.setSafeAreaInsetsOverride', { insets: { top: 47, bottom: 34 } })
    // The browser asks before it leaves a page that is still being saved.
    page.on('dialog', dialog => void dialog.accept())
    await page.goto(url)
    return new Phone(page, session, os)
  }

  /** The control with that name, or whose text begins so, once it stands still with nothing above it. */
  async tap(name: string, { hold = false } = {}): Promise<void> {
    const { x, y } = await this.find(name)
    await this.page.touchscreen.touchStart(x, y)
    if (hold) await this.page.waitForSelector('.pane-sheet')
    await this.page.touchscreen.touchEnd()
  }

  async tapAll(...names: string[]): Promise<void> {
    for (const name of names) await this.tap(name)
  }

  /** The finger goes so many pixels up from that control. */
  async swipeUp(name: string, distance: number): Promise<void> {
    const { x, y } = await this.find(name)
    await this.page.touchscreen.touchStart(x, y)
    for (let step = 1; step <= 10; step++) await this.page.touchscreen.touchMove(x, y - (distance * step) / 10)
    await this.page.touchscreen.touchEnd()
  }

  turn(): Promise<void> {
    const { width, height } = this.page.viewport()!
    return this.page.setViewport({ ...screen, width: height, height: width })
  }

  /** On Android it makes the window smaller. On iOS it lies over the page, and makes only its visible part smaller. */
  async showKeyboard(): Promise<void> {
    if (this.os === 'android') return this.page.setViewport({ ...screen, height: screen.height - KEYBOARD_HEIGHT })
    await this.page.evaluate(height => {
      const keyboard = document.createElement('div')
      keyboard.id = 'keyboard'
      keyboard.style.cssText = `position: fixed; inset: auto 0 0; z-index: 2147483647; height: ${height}px`
      document.documentElement.append(keyboard)
      Object.defineProperty(visualViewport, 'height', { configurable: true, value: innerHeight - height })
      visualViewport!.dispatchEvent(new Event('resize'))
    }, KEYBOARD_HEIGHT)
  }

  async hideKeyboard(): Promise<void> {
    if (this.os === 'android') return this.page.setViewport(screen)
    await this.page.evaluate(() => {
      document.getElementById('keyboard')?.remove()
      Reflect.deleteProperty(visualViewport!, 'height')
      visualViewport!.dispatchEvent(new Event('resize'))
    })
  }

  private async find(name: string): Promise<{ x: number; y: number }> {
    const found = await this.page
      .waitForFunction(findControl, {}, name)
      .catch(this.tellShown(`Nothing to tap is called "${name}"`))
    return (await found.jsonValue())!
  }

  async sees(text: string): Promise<void> {
    await this.page
      .waitForFunction(wanted => document.body.innerText.includes(wanted), {}, text)
      .catch(this.tellShown(`Nothing reads "${text}"`))
  }

  private tellShown(failure: string) {
    return async (cause: unknown): Promise<never> => {
      const shown = await this.page.evaluate(() => document.body.innerText)
      throw new Error(`${failure} in: ${shown.replace(/\s+/g, ' ')}`, { cause })
    }
  }
}

async function findControl(name: string) {
  const isMoving = () => document.getAnimations().some(({ effect }) => effect?.getTiming().iterations === 1)
  if (isMoving()) return null
  for (const control of document.querySelectorAll<HTMLElement>('button, label, input, textarea, [role]')) {
    const isNamed =
      control.ariaLabel === name || (control.matches('button, label') && control.innerText.trim().startsWith(name))
    if (!isNamed) continue
    const box = control.getBoundingClientRect()
    const [x, y] = [box.x + box.width / 2, box.y + box.height / 2]
    // A sheet with new rows begins to slide to its new height a few frames later.
    for (let frame = 0; frame < 4; frame++) await new Promise(requestAnimationFrame)
    const standsStill = !isMoving() && control.getBoundingClientRect().y === box.y
    if (standsStill && control.contains(document.elementFromPoint(x, y))) return { x, y }
  }
  return null
}
