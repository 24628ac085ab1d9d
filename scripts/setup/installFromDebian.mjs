import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { setTimeout } from 'node:timers/promises'
import { promisify } from 'node:util'

/** Where the system is Debian's kind and we may. The caller looks whether it has worked. */
export async function installFromDebian(what, packages) {
  if (process.platform !== 'linux' || process.getuid() !== 0 || !existsSync('/usr/bin/apt-get')) return
  console.log(`velnor: installing ${what} …`)
  // An old list of packages names versions that are gone; without a network the installation will say so itself.
  await runInTurn('update').catch(() => {})
  await runInTurn('install', '-y', '--no-install-recommends', ...packages).catch(({ stderr }) => console.error(stderr))
}

/** A new system installs its own updates in its first minutes, and lets nobody else install meanwhile. */
async function runInTurn(...args) {
  for (let isTold = false; ; isTold = true) {
    try {
      return await runQuietly(...args)
    } catch (error) {
      if (!/Could not get lock .*(?:held by|temporarily unavailable)/.test(error.stderr)) throw error
      if (!isTold) console.log('velnor: waiting until another installation has ended …')
      await setTimeout(1000)
    }
  }
}

/** It tells hundreds of lines; they matter only when it fails. They are read then, and only "C" makes them English everywhere. */
function runQuietly(...args) {
  const env = { ...process.env, LC_ALL: 'C', DEBIAN_FRONTEND: 'noninteractive' }
  return promisify(execFile)('apt-get', ['-qq', ...args], { env, maxBuffer: Infinity })
}
