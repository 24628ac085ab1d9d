import { SetupError } from './SetupError.mjs'

/** Ends the process with the command's exit code. What the person can mend is told in one sentence. */
export async function runCommand(command) {
  try {
    process.exit((await command()) ?? 0)
  } catch (error) {
    console.error(error instanceof SetupError ? error.message : error)
    process.exit(1)
  }
}
