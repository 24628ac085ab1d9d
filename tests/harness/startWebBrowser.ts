import puppeteer, { type Browser } from 'puppeteer-core'
import { findBrowser } from '../../host/shell/chromium/findBrowser'

/** A plain browser, for the web application. Each of its contexts is a device of its own. */
export function startWebBrowser(): Promise<Browser> {
  return puppeteer.launch({
    executablePath: findBrowser() ?? undefined,
    // Its sandbox refuses to work for root, as in most containers.
    args: ['--no-sandbox'],
    defaultViewport: { width: 1200, height: 800 },
  })
}
