import { existsSync } from 'node:fs'
import { run } from './run.mjs'
import { SetupError } from './SetupError.mjs'

/** The browser that draws the windows; on Debian it is installed where there is none and we may. */
export async function provideBrowser(findBrowser) {
  const found = findBrowser()
  if (found) return found

  if (process.platform === 'linux' && process.getuid() === 0 && existsSync('/usr/bin/apt-get')) {
    console.log('velnor: installing Chromium …')
    const environment = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
    // An old list of packages names versions that are gone; without a network the installation will say so itself.
    await run(['apt-get', 'update', '-qq'], { env: environment }).catch(() => {})
    await run(['apt-get', 'install', '-y', '-qq', 'chromium'], { env: environment }).catch(() => {})
  }
  const installed = findBrowser()
  if (installed) return installed
  throw new SetupError('velnor needs Chromium, Google Chrome or Microsoft Edge: please install one of them.')
}
