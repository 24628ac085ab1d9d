import { fork, type ChildProcess } from 'node:child_process'
import { mkdtemp } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { BackendProcess } from './startBackend'

const script = fileURLToPath(new URL('neighbourBackends.mjs', import.meta.url))
let neighbours: ChildProcess | undefined

/**
 * A backend for tests that start many, or one again and again. It begins anew with what is stored, as in a process of its
 * own, but in a tenth of the time. It cannot be killed: where that is asked for, it ends in order.
 */
export class NeighbourBackend extends BackendProcess {
  static async open(): Promise<NeighbourBackend> {
    const backend = new NeighbourBackend(await mkdtemp(join(tmpdir(), 'velnor-backend-')))
    await backend.start()
    return backend
  }

  override async start(): Promise<void> {
    this.process = neighbours ??= fork(script)
    this.url = await this.ask(this.url ? new URL(this.url).port : '0')
  }

  override async stop(): Promise<void> {
    await this.ask()
  }

  override kill(): Promise<void> {
    return this.stop()
  }

  /** With a port it starts, else it ends. */
  private ask(port?: string): Promise<string> {
    const { data, process } = this
    return new Promise(resolve => {
      const listen = (answer: { data: string; url: string }) => {
        if (answer.data !== data) return
        process.off('message', listen)
        resolve(answer.url)
      }
      process.on('message', listen).send({ data, port })
    })
  }
}
