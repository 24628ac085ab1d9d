import { existsSync } from 'node:fs'
import { run } from './run.mjs'

/** Where the system is Debian's kind and we may. The caller looks whether it has worked. */
export async function installFromDebian(what, packages) {
  if (process.platform !== 'linux' || process.getuid() !== 0 || !existsSync('/usr/bin/apt-get')) return
  console.log(`velnor: installing ${what} …`)
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  // An old list of packages names versions that are gone; without a network the installation will say so itself.
  await run(['apt-get', 'update', '-qq'], { env }).catch(() => {})
  await run(['apt-get', 'install', '-y', '-qq', ...packages], { env }).catch(() => {})
}
