import { setTimeout as wait } from 'node:timers/promises'
import type { FileLayer } from '../../host/files/FileLayer'
import { TestDisk } from '../../workers/database/testing/TestDisk'

/** A host that takes its time, so that it can die between any two steps. */
export class TestHost extends TestDisk {
  private readonly running = new Set<Promise<unknown>>()
  private isDead = false

  constructor(private readonly layer: FileLayer) {
    super()
  }

  override async answer(operation: string, payload: never): Promise<unknown> {
    const handler = (this.layer.handlers as Record<string, ((payload: never) => unknown) | undefined>)[operation]
    if (!handler) return null
    // The host knows a folder before it is asked for anything in it, and has left it before a vault gets it back.
    if (!operation.endsWith('Watch') && Math.random() < 0.5) await wait(Math.random() * 4)
    if (this.isDead) return new Promise(() => {})
    const work = Promise.resolve(handler(payload))
    this.running.add(work)
    const answer = await work
    this.running.delete(work)
    return this.isDead ? new Promise(() => {}) : answer
  }

  async kill(): Promise<void> {
    this.isDead = true
    await Promise.allSettled(this.running)
    await this.layer.close()
  }
}
