/*
 * Hands the preparation of the build to `runCommand` and waits for it.
 */
import { prepareBuild } from './setup/prepare.mjs'
import { runCommand } from './setup/runCommand.mjs'

await runCommand(prepareBuild)
