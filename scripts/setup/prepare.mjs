import { buildApplication } from './buildApplication.mjs'
import { installPackages } from './installPackages.mjs'
import { provideBrowser } from './provideBrowser.mjs'
import { SetupError } from './SetupError.mjs'

/** Everything between a fresh clone and an application that can start. Takes no time when it was done before. */
export async function prepare() {
  requireNode(20, 19)
  await installPackages()
  await buildApplication()
  const host = await import('../../dist/host/main.mjs')
  return { host, browser: await provideBrowser(host.findBrowser) }
}

function requireNode(major, minor) {
  const [ownMajor, ownMinor] = process.versions.node.split('.').map(Number)
  if (ownMajor > major || (ownMajor === major && ownMinor >= minor)) return
  throw new SetupError(`velnor needs Node.js ${major}.${minor} or later; this is ${process.versions.node}.`)
}
