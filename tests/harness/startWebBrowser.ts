import puppeteer, { type Browser } from 'puppeteer-core'
import { findFirefox } from '../../scripts/setup/provideFirefox.mjs'
import { findBrowser } from '../../host/shell/chromium/findBrowser'

const chromeArguments = [
  // Its sandbox refuses to work for root, as in most containers.
  '--no-sandbox',
  // Pages of the browser's own behind each address bar. They take as long as ours.
  '--disable-features=WebUIOmniboxPopup,WebUIOmniboxAimPopup',
]

/** A plain browser, for the web application. Each of its contexts is a device of its own. */
export function startWebBrowser(name: 'chrome' | 'firefox' = 'chrome'): Promise<Browser> {
  return puppeteer.launch({
    browser: name,
    executablePath: (name === 'firefox' ? findFirefox() : findBrowser()) ?? undefined,
    args: name === 'chrome' ? chromeArguments : [],
    defaultViewport: { width: 1200, height: 800 },
  })
}
