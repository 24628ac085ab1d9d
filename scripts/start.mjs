/** Opens the application. `--profile FOLDER` keeps it apart from your own data, `--headless` keeps it out of sight. */
import { fileURLToPath } from 'node:url'
import { prepare } from './setup/prepare.mjs'
import { runCommand } from './setup/runCommand.mjs'

await runCommand(async () => {
  const { host, browser } = await prepare()
  return host.runApplication({ script: fileURLToPath(import.meta.url), browser })
})
