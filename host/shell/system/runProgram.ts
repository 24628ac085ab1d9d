import { execFile, spawn } from 'node:child_process'

export class ProgramError extends Error {
  constructor(
    readonly program: string,
    /** The exit code, or "ENOENT" when there is no such program. */
    readonly code: string | number | null | undefined,
    readonly output: string,
  ) {
    super(`${program} ended with ${code}${output ? `: ${output.trim()}` : ''}`)
  }
}

/** Runs one of the system's own programs, without a shell, and answers what it prints. */
export function runProgram(program: string, args: string[], input = ''): Promise<string> {
  return new Promise((resolve, reject) => {
    const child = execFile(program, args, { windowsHide: true, maxBuffer: 2 ** 24 }, (error, output, complaint) => {
      if (error) reject(new ProgramError(program, error.code, complaint))
      else resolve(output)
    })
    // A program that does not read its input may end before it has all of it.
    child.stdin?.on('error', () => {})
    child.stdin?.end(input)
  })
}

/** Milliseconds. By then each of these programs knows whether it can do what it was asked. */
const longestTry = 5000

/**
 * Starts a program for the person, such as their browser. It may stay open for as long as they like, so it has to
 * outlive this process; only a failure at once is told.
 */
export function startProgram(program: string, args: string[]): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, { detached: true, stdio: 'ignore', windowsHide: true })
    child.once('error', reject)
    child.once('exit', code => (code === 0 ? resolve() : reject(new ProgramError(program, code, ''))))
    child.unref()
    setTimeout(resolve, longestTry).unref()
  })
}

/** Texts of ours reach the script over its input, never as part of it. */
export function runPowerShell(script: string, input: unknown = null): Promise<string> {
  const readInput =
    '[Console]::InputEncoding = [Console]::OutputEncoding = [Text.Encoding]::UTF8; $in = [Console]::In.ReadToEnd() | ConvertFrom-Json'
  return runProgram('powershell', ['-NoProfile', '-STA', '-Command', `${readInput}; ${script}`], JSON.stringify(input))
}
