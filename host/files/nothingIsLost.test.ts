import '../../tests/harness/seededRandom'
import {
  closeSync,
  openSync,
  readdirSync,
  readFileSync,
  renameSync,
  unlinkSync,
  writeFileSync,
  writeSync,
} from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import { expect, test } from 'vitest'
import type { WatchEvent } from '@/shared/vaultFolder'
import { TestVault } from './TestVault'

/** Another program: edits, moves and deletes files as it likes, and remembers which texts it gave up. */
class OtherProgram {
  readonly written = new Set<string>()
  readonly givenUp = new Set<string>()
  private count = 0

  constructor(private readonly vault: TestVault) {}

  async act(): Promise<void> {
    const files = this.vault.files().filter(name => name.endsWith('.md'))
    const path = this.vault.in(pick(files) ?? 'first.md')
    const action = Math.random()
    if (files.length < 4) return this.write(this.vault.in(`theirs ${this.count}.md`))
    if (action < 0.6) return this.write(path, readFileSync(path, 'utf8'))
    if (action < 0.8) return renameSync(path, this.vault.in('F', `moved ${this.count++}.md`))
    this.givenUp.add(readFileSync(path, 'utf8'))
    unlinkSync(path)
  }

  /** Half of the time in one step, else as most programs do: open, and write a moment later. */
  private async write(path: string, before?: string): Promise<void> {
    if (before) this.givenUp.add(before)
    const text = `theirs ${this.count++}`
    this.written.add(text)
    if (Math.random() < 0.5) {
      const file = openSync(path, 'w')
      await wait(Math.random() * 10)
      writeSync(file, text)
      return closeSync(file)
    }
    writeFileSync(join(this.vault.outside, 'temporary'), text)
    renameSync(join(this.vault.outside, 'temporary'), path)
  }
}

/** The application with its records: what it read or replaced itself is in its database. */
class Application {
  readonly records = new Map<string, string>()
  readonly known = new Set<string>()
  readonly written = new Set<string>()
  private count = 0

  constructor(private readonly vault: TestVault) {}

  async follow(event: WatchEvent): Promise<void> {
    if (event.entity !== 'document') return
    // A page that was saved again at its old path since then was neither moved nor deleted.
    const oldPath = event.event === 'rename' ? event.data.from.filepath : event.path
    const isGone = !(await this.vault.ask['entity:exists']({ filepath: oldPath }))
    if (isGone) this.records.delete(oldPath)
    if (event.event === 'delete') return
    const file = await this.vault.ask['entity:read']({ filepath: event.path })
    if (file.failure) return
    this.known.add(file.content)
    this.records.set(event.path, file.content)
  }

  async act(): Promise<void> {
    const path = pick([...this.records.keys()])
    if (!path || Math.random() < 0.2) return this.save(this.vault.in(`ours ${this.count}.md`))
    const before = this.records.get(path) ?? ''
    const target = Math.random() < 0.3 ? this.vault.in('G', `renamed ${this.count}.md`) : path
    this.known.add(before)
    this.records.delete(path)
    return this.save(target, { path, before })
  }

  private async save(path: string, old?: { path: string; before: string }): Promise<void> {
    const text = `ours ${this.count++}`
    this.written.add(text)
    this.records.set(path, text)
    const mods = { vaultId: this.vault.id, filepath: path, content: text, metadata: {} }
    const outcome = old
      ? await this.vault.ask['entity:update']({ mods, oldObj: { ...mods, filepath: old.path, content: old.before } })
      : await this.vault.ask['entity:create'](mods)
    if (outcome.failure?.code !== 'unavailable') return expect(outcome.failure).toBeUndefined()

    // Others have just moved the file, or deleted it. The text waits until that is told.
    this.known.add(text)
    this.records.delete(path)
    if (old) this.records.set(old.path, old.before)
  }
}

function pick<Item>(items: Item[]): Item | undefined {
  return items[Math.floor(Math.random() * items.length)]
}

test('whatever others and the application write at the same time is on disk, or in the database', async () => {
  const vault = new TestVault()
  for (const name of ['F/a.md', 'G/b.md', 'c.md']) vault.put(name, name)
  await vault.watch()
  const others = new OtherProgram(vault)
  const application = new Application(vault)

  const readFiles = () =>
    new Map(
      readdirSync(vault.path, { recursive: true, withFileTypes: true })
        .filter(entry => entry.isFile())
        .map(entry => join(entry.parentPath, entry.name))
        .map(path => [path, readFileSync(path, 'utf8')]),
    )
  const end = Date.now() + 4000
  // On a busy machine the watcher needs longer.
  const isAtRest = () =>
    Date.now() > end + 3500 && (isDeepStrictEqual(application.records, readFiles()) || Date.now() > end + 20_000)
  const othersWork = async () => {
    while (Date.now() < end) {
      await others.act()
      await wait(Math.random() * 60)
    }
  }
  const applicationWork = async () => {
    while (!isAtRest()) {
      for (const event of vault.events.splice(0)) await application.follow(event)
      if (Date.now() < end) await application.act()
      await wait(Math.random() * 60)
    }
  }
  await Promise.all([othersWork(), applicationWork()])

  const onDisk = readFiles()
  const texts = new Set([...onDisk.values(), ...others.givenUp, ...application.known])
  const lost = [...others.written, ...application.written].filter(text => !texts.has(text))
  expect(lost).toEqual([])
  expect(new Map([...application.records].sort())).toEqual(new Map([...onDisk].sort()))
  await vault.close()
}, 40_000)
