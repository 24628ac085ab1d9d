import { buildApplication } from './setup/buildApplication.mjs'
import { installPackages } from './setup/installPackages.mjs'
import { runCommand } from './setup/runCommand.mjs'

await runCommand(async () => {
  await installPackages()
  await buildApplication()
})
