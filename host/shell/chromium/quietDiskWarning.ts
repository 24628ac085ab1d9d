import { statfs } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'
import { scopedLogger } from '../../log/scopedLogger'
import type { ChromiumBrowser } from './ChromiumBrowser'
import { pageOrigin } from './PageServer'

const log = scopedLogger('browser')

/** Bytes. A disk that has less can be full before the next look. */
const LITTLE_SPACE = 2 ** 30

/** Milliseconds. */
const LOOK_AGAIN = 20_000
const LONGEST_LOAD = 60_000
/** After a warning the browser gives none for so long, or for twice as long. */
const SILENCE = 30 * 60_000

/** The browser's page on which its warning can be tried out. */
const tryOutPage = 'chrome://quota-internals'

const isLoaded = `document.readyState === 'complete' && Boolean(document.querySelector('#trigger-notification'))`

const tryOut = `document.querySelector('#origin-to-test').value = '${pageOrigin}'
document.querySelector('#trigger-notification').click()`

/**
 * When the disk is full, the browser warns in a small window of its own. That has the keys until it is closed, and whoever
 * types just then loses letters. After a warning it is silent for a while. So it is made to warn ahead of time, for as long
 * as the disk of `folder` has little space. `keepKeysDuring` keeps the keys from that window.
 */
export async function quietDiskWarning(
  browser: ChromiumBrowser,
  folder: string,
  keepKeysDuring: (flash: () => Promise<void>) => Promise<void>,
): Promise<void> {
  let isQuiet = false
  try {
    const { bavail, bsize } = await statfs(folder)
    isQuiet = bavail * bsize < LITTLE_SPACE
    if (isQuiet)
      await browser.useHiddenPage(tryOutPage, async page => {
        for (const latest = Date.now() + LONGEST_LOAD; !(await page.evaluate(isLoaded)); await wait(50))
          if (Date.now() > latest) throw new Error(`${tryOutPage} has changed`)
        await keepKeysDuring(() => page.evaluate(tryOut).then(() => {}))
        // The warning has to be there before its page goes.
        await wait(500)
      })
  } catch (error) {
    log.error('Quiet the warning of a full disk', error)
  }
  setTimeout(() => void quietDiskWarning(browser, folder, keepKeysDuring), isQuiet ? SILENCE : LOOK_AGAIN).unref()
}
