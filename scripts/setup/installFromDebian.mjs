import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { promisify } from 'node:util'

/** Where the system is Debian's kind and we may. The caller looks whether it has worked. */
export async function installFromDebian(what, packages) {
  if (process.platform !== 'linux' || process.getuid() !== 0 || !existsSync('/usr/bin/apt-get')) return
  console.log(`velnor: installing ${what} …`)
  // An old list of packages names versions that are gone; without a network the installation will say so itself.
  await runQuietly('update').catch(() => {})
  await runQuietly('install', '-y', '--no-install-recommends', ...packages).catch(({ stderr }) => console.error(stderr))
}

/** It tells hundreds of lines; they matter only when it fails. */
function runQuietly(...args) {
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  return promisify(execFile)('apt-get', ['-qq', ...args], { env, maxBuffer: Infinity })
}
