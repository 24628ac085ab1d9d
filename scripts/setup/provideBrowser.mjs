import { installFromDebian } from './installFromDebian.mjs'
import { SetupError } from './SetupError.mjs'

/** The browser that draws the windows; on Debian it is installed where there is none and we may. */
export async function provideBrowser(findBrowser) {
  const found = findBrowser()
  if (found) return found

  // Pages have emojis as their icons, and a bare system has no font with them.
  await installFromDebian('Chromium', ['chromium', 'fonts-noto-color-emoji'])
  const installed = findBrowser()
  if (installed) return installed
  throw new SetupError('velnor needs Chromium, Google Chrome or Microsoft Edge: please install one of them.')
}
