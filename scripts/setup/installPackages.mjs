import { existsSync, readFileSync } from 'node:fs'
import { root } from './root.mjs'
import { run } from './run.mjs'

/** Brings the installed packages to the versions that this state of the sources wants. */
export async function installPackages() {
  if (arePackagesInstalled()) return
  console.log('velnor: installing packages …')
  const command = existsSync(`${root}/node_modules`) ? 'install' : 'ci'
  const npm = process.env.npm_execpath ? [process.execPath, process.env.npm_execpath] : ['npm']
  await run([...npm, command, '--no-audit', '--no-fund', '--loglevel=error'])
}

function arePackagesInstalled() {
  const installed = packagesIn('node_modules/.package-lock.json')
  return Object.entries(packagesIn('package-lock.json')).every(([path, wanted]) => {
    // The root itself, and packages for other systems, are not installed.
    return path === '' || wanted.optional || installed[path]?.version === wanted.version
  })
}

function packagesIn(lockFile) {
  const path = `${root}/${lockFile}`
  return existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')).packages : {}
}
