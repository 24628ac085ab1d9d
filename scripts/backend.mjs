/** Starts the backend, with `--port` and `--data FOLDER` if you like. `--no-build` serves the pages as last built. */
import { parseArgs } from 'node:util'
import { currentBuild } from './setup/builds.mjs'
import { prepareBuild } from './setup/prepare.mjs'
import { root } from './setup/root.mjs'
import { runCommand } from './setup/runCommand.mjs'
import { SetupError } from './setup/SetupError.mjs'

const { values } = parseArgs({
  options: { port: { type: 'string' }, data: { type: 'string' }, 'no-build': { type: 'boolean' } },
})

await runCommand(async () => {
  if (!values['no-build']) await prepareBuild()
  const { buildBackend } = await import('./setup/buildBackend.mjs')
  const { DataFolderError, readSettings, startBackend } = await buildBackend()

  const settings = readSettings(process.env, values)
  const pages = () => currentBuild() && `${root}/dist/${currentBuild()}/host/velnor`
  const backend = await startBackend(settings, pages).catch(error => {
    if (error instanceof DataFolderError) throw new SetupError(error.message)
    throw error.code === 'EADDRINUSE' ? new SetupError(`Port ${settings.port} is taken; --port names another.`) : error
  })
  console.log(`velnor: the backend listens at ${backend.address} and keeps its data in ${settings.data}`)
  console.log(`  in a browser:   ${settings.webUrl}\n  on the desktop: VELNOR_BASE_URL=${settings.baseUrl} npm start`)

  await new Promise(end => ['SIGINT', 'SIGTERM', 'SIGHUP'].forEach(signal => process.once(signal, end)))
  await backend.close()
})
