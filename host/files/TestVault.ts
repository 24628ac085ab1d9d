import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { VaultFileWrite, WatchEvent } from '@/shared/vaultFolder'
import { FileLayer } from './FileLayer'

/** For tests: a vault in a temporary folder, with the file layer that serves it. */
export class TestVault {
  readonly id = 'vault'
  readonly outside = mkdtempSync(join(tmpdir(), 'velnor-'))
  readonly path = join(this.outside, 'vault')
  readonly events: WatchEvent[] = []
  readonly errors: unknown[] = []
  readonly settings = new Map<string, unknown>()
  private readonly store = {
    get: (key: string) => this.settings.get(key),
    set: (key: string, value: unknown) => void this.settings.set(key, value),
  }
  readonly layer = new FileLayer({
    store: this.store,
    lists: this.store,
    moveToTrash: paths => this.moveToTrash(paths),
    sendWatchBatch: batch => this.events.push(...batch),
    logError: error => this.errors.push(error),
    watchDelay: 0,
  })
  readonly ask = this.layer.handlers

  constructor({ isLink = false } = {}) {
    const folder = isLink ? join(this.outside, 'elsewhere') : this.path
    mkdirSync(folder)
    if (isLink) symlinkSync(folder, this.path)
  }

  /** Resolves when the watcher stands. */
  async watch(): Promise<void> {
    await this.ask['vault:registerWatch']({ id: this.id, path: this.path })
    await this.ask['project:listRecursive']({ id: null, filepath: this.path })
    await wait(20)
    await this.ask['project:listRecursive']({ id: null, filepath: this.path })
  }

  in(...segments: string[]): string {
    return join(this.path, ...segments)
  }

  /** What another program does. */
  put(name: string, text: string): void {
    mkdirSync(dirname(this.in(name)), { recursive: true })
    writeFileSync(this.in(name), text)
  }

  read(name: string): string {
    return readFileSync(this.in(name), 'utf8')
  }

  files(): string[] {
    return readdirSync(this.path, { recursive: true }).map(String).sort()
  }

  page(name: string, content: string | undefined, metadata: VaultFileWrite['metadata'] = {}): VaultFileWrite {
    return { vaultId: this.id, filepath: this.in(name), content, metadata }
  }

  /** As texts such as "rename document a.md > b.md". */
  told(): string[] {
    const name = (path: string) => path.slice(this.path.length + 1)
    return this.events.map(event =>
      event.event === 'rename'
        ? `rename ${event.entity} ${name(event.data.from.filepath)} > ${name(event.path)}`
        : `${event.event} ${event.entity} ${name(event.path)}`.trim(),
    )
  }

  async untilTold(event: string): Promise<void> {
    while (!this.told().includes(event)) await wait(20)
  }

  async close(): Promise<void> {
    await this.layer.close()
    rmSync(this.outside, { recursive: true, force: true })
  }

  private moveToTrash(paths: string[]): Promise<void> {
    mkdirSync(join(this.outside, 'trash'), { recursive: true })
    for (const path of paths) renameSync(path, join(this.outside, 'trash', basename(path)))
    return Promise.resolve()
  }
}
