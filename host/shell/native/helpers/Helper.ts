import { spawn, type ChildProcessByStdio } from 'node:child_process'
import { createInterface } from 'node:readline'
import type { Readable, Writable } from 'node:stream'
import { scopedLogger } from '../../../log/scopedLogger'

const log = scopedLogger('desktop')

export type HelperCommand = [program: string, ...args: string[]]

/**
 * A script in a language that the system brings along. It runs for as long as it is needed, and both sides speak in
 * lines. Its input is JSON in the environment, never a part of its own text. It ends by itself when the process `host`
 * is gone.
 */
export class Helper {
  private readonly process: ChildProcessByStdio<Writable, Readable, null>
  /** The first line that the script prints. Empty when it ended without one. */
  readonly ready: Promise<string>

  constructor([program, ...args]: HelperCommand, input: object, onLine: (line: string) => void = () => {}) {
    const env = { ...process.env, VELNOR_HELPER_INPUT: JSON.stringify({ ...input, host: process.pid }) }
    this.process = spawn(program, args, { env, stdio: ['pipe', 'pipe', 'ignore'], windowsHide: true })
    this.process.on('error', error => log.error('Start a helper', error))
    this.process.stdin.on('error', error => log.error('Tell a helper', error))
    const lines = createInterface(this.process.stdout).on('line', onLine)
    this.ready = new Promise(resolve => lines.once('line', resolve).once('close', () => resolve('')))
  }

  tell(line: string): void {
    this.process.stdin.write(`${line}\n`)
  }

  end(): void {
    this.process.kill()
  }
}
