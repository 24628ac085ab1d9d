import { installFromDebian } from './installFromDebian.mjs'
import { SetupError } from './SetupError.mjs'

/** The browser that draws the windows; on Debian it is installed where there is none and we may. */
export async function provideBrowser(findBrowser) {
  const found = findBrowser()
  if (found) return found

  await installFromDebian('Chromium', ['chromium'])
  const installed = findBrowser()
  if (installed) return installed
  throw new SetupError('velnor needs Chromium, Google Chrome or Microsoft Edge: please install one of them.')
}
