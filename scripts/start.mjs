/** Opens the application. `--profile FOLDER` keeps it apart from your own data, `--headless` keeps it out of sight. */
import { spawn } from 'node:child_process'
import { resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { parseArgs } from 'node:util'
import { hasDisplay } from './setup/hasDisplay.mjs'
import { prepare } from './setup/prepare.mjs'
import { runCommand } from './setup/runCommand.mjs'

const { values, positionals } = parseArgs({
  options: { profile: { type: 'string' }, headless: { type: 'boolean', default: false } },
  allowPositionals: true,
})

await runCommand(async () => {
  const { host, browser } = await prepare()
  // One forgotten error must not take the window with it, and what is just being written.
  const log = host.scopedLogger('host')
  process.on('uncaughtException', error => log.error('Go on after a forgotten error', error))

  const application = await host.startHost({
    profile: values.profile ? resolve(values.profile) : host.profileFolder(process.env),
    browser,
    headless: values.headless || !hasDisplay(),
    links: positionals,
    // Links of the system lead to the person's own data, never into a profile for trials.
    startCommand: values.profile ? undefined : [process.execPath, fileURLToPath(import.meta.url)],
    config: host.deploymentOf(process.env),
  })
  if (!application) return console.log('velnor is open already; its window comes to the front.')

  onSignal(() => application.quit())
  if ((await application.ended) === 'restart') return startAgain()
})

function onSignal(listener) {
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => listener(signal))
}

/** In a new process, so that it has everything new; this one stays for whoever waits for it. */
function startAgain() {
  // The links were opened already.
  const call = process.argv.slice(1).filter(part => !positionals.includes(part))
  const next = spawn(process.execPath, call, { stdio: 'inherit' })
  onSignal(signal => next.kill(signal))
  return new Promise(ended => next.once('exit', ended))
}
