import { type ChildProcess, fork } from 'node:child_process'
import { once } from 'node:events'
import { fileURLToPath } from 'node:url'
import { keepOutput } from './keepOutput'

type Answer = (options: unknown) => unknown

interface HostMessage {
  id: number
  question?: string
  options?: unknown
  started?: boolean
  end?: string
}

const script = fileURLToPath(new URL('hostProcess.mjs', import.meta.url))

/** The process of the real host. */
export class HostProcess {
  private readonly process: ChildProcess
  /** All that it has written. */
  readonly output: () => string
  /** How it ended: "quit", "restart", "second" (another one was there) or "killed". */
  readonly ended: Promise<string>

  constructor(
    options: object,
    private readonly answers: Record<string, Answer | undefined>,
    env?: NodeJS.ProcessEnv,
  ) {
    this.process = fork(script, [JSON.stringify(options)], { env, silent: true })
    this.output = keepOutput(this.process)
    this.process.on('message', (message: HostMessage) => {
      if (message.question) void this.answer(message)
    })
    this.ended = new Promise(resolve => {
      let end = 'killed'
      this.process.on('message', (message: HostMessage) => (end = message.end ?? end))
      this.process.once('exit', () => resolve(end))
    })
  }

  /** False when the application of this profile ran already. */
  async started(): Promise<boolean> {
    for (;;) {
      const failed = this.ended.then(end => Promise.reject(new Error(`The host did not start: ${end}`)))
      const [{ started }] = (await Promise.race([once(this.process, 'message'), failed])) as [HostMessage]
      if (started !== undefined) return started
    }
  }

  quit(): void {
    this.process.send({ quit: true })
  }

  kill(): void {
    this.process.kill('SIGKILL')
  }

  private async answer({ id, question = '', options }: HostMessage): Promise<void> {
    try {
      const answer = this.answers[question]
      if (!answer) throw new Error(`The test has no answer for ${question}`)
      this.process.send({ id, answer: await answer(options) })
    } catch (error) {
      this.process.send({ id, error: String(error) })
    }
  }
}
