/**
 * Starts the backend, with `--port` and `--data FOLDER` if you like. `--no-build` serves the pages as last built;
 * `--built` takes the backend itself so too.
 */
import { fstatSync } from 'node:fs'
import { pathToFileURL } from 'node:url'
import { format, parseArgs } from 'node:util'
import { currentBuild } from './setup/builds.mjs'
import { root } from './setup/root.mjs'
import { run } from './setup/run.mjs'
import { runCommand } from './setup/runCommand.mjs'
import { SetupError } from './setup/SetupError.mjs'

const { values } = parseArgs({
  options: {
    port: { type: 'string' },
    data: { type: 'string' },
    'no-build': { type: 'boolean' },
    built: { type: 'boolean' },
  },
})

markForJournal()
await runCommand(async () => {
  if (!values.built && !(await build())) return 1
  const { DataFolderError, readSettings, startBackend } = await import(pathToFileURL(`${root}/dist/backend.mjs`).href)

  const settings = readSettings(process.env, values)
  const pages = () => {
    const name = currentBuild()
    return name && `${root}/dist/${name}/host/velnor`
  }
  const backend = await startBackend(settings, pages).catch(error => {
    if (error instanceof DataFolderError) throw new SetupError(error.message)
    throw error.code === 'EADDRINUSE' ? new SetupError(`Port ${settings.port} is taken; --port names another.`) : error
  })
  console.log(`velnor: the backend listens at ${backend.address} and keeps its data in ${settings.data}`)
  console.log(`  in a browser:   ${settings.webUrl}\n  on the desktop: VELNOR_BASE_URL=${settings.baseUrl} npm start`)
  if (!settings.smtpUrl) console.log(`  mails to users: ${settings.data}/mail, until VELNOR_SMTP_URL is set`)

  await Promise.race([asked(), orphaned()])
  await backend.close()
})

/** False when that failed. It has said why. */
function build() {
  const command = [process.execPath, `${root}/scripts/setup/buildBackend.mjs`]
  return run(values['no-build'] ? [...command, '--no-build'] : command).then(
    () => true,
    () => false,
  )
}

/** The journal of systemd takes a line for an ordinary one, unless its first signs say how grave it is. */
function markForJournal() {
  const { dev, ino } = fstatSync(process.stderr.fd)
  if (process.env.JOURNAL_STREAM !== `${dev}:${ino}`) return
  for (const [name, level] of Object.entries({ error: 3, warn: 4 })) {
    const write = console[name].bind(console)
    console[name] = (...given) => write(format(...given).replace(/^/gm, `<${level}>`))
  }
}

function asked() {
  return new Promise(end => ['SIGINT', 'SIGTERM', 'SIGHUP'].forEach(signal => process.once(signal, end)))
}

/** Whoever ends npm ends only the shell between it and this process, which hears nothing of that. */
function orphaned() {
  const { ppid } = process
  return new Promise(end => {
    if (process.env.npm_command) setInterval(() => process.ppid !== ppid && end(), 500).unref()
  })
}
