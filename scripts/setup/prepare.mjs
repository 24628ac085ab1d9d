import { areSourcesBuilt, importHost } from './builds.mjs'
import { provideBrowser } from './provideBrowser.mjs'
import { SetupError } from './SetupError.mjs'

/** Everything between a fresh clone and an application that can start. Takes no time when it was done before. */
export async function prepare() {
  await prepareBuild()
  const host = await importHost()
  return { host, browser: await provideBrowser(host.findBrowser) }
}

export async function prepareBuild() {
  requireNode(20, 19)
  if (areSourcesBuilt()) return
  const { installPackages } = await import('./installPackages.mjs')
  await installPackages()
  const { buildApplication } = await import('./buildApplication.mjs')
  await buildApplication()
}

function requireNode(major, minor) {
  const [ownMajor, ownMinor] = process.versions.node.split('.').map(Number)
  if (ownMajor > major || (ownMajor === major && ownMinor >= minor)) return
  throw new SetupError(`velnor needs Node.js ${major}.${minor} or later; this is ${process.versions.node}.`)
}
