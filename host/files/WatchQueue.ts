import type { Stats } from 'node:fs'
import { lstat, readdir } from 'node:fs/promises'
import { dirname } from 'node:path'
import { createTurns } from '@/shared/timing/createTurns'
import type { FolderEntry, WatchedEntity, WatchEvent } from '@/shared/vaultFolder'
import type { VaultFolder } from './VaultFolders'
import { addConfiguration, ORDER_STEP, toEntry } from './listFolder'

/** A burst of events is sent together once it has been quiet for so long. */
const PROCESS_DELAY = 100

/**
 * News of a directory that comes or goes waits for that of its files. The system tells of it before them, and git renames a
 * folder by writing it anew: only together they show what has happened.
 */
const FOLDER_DELAY = 1000

/** No news waits longer, however much others go on doing. The database has to hear of it in time (`TELLING_TIME`). */
const LONGEST_DELAY = 2000

/** What the watcher found out about a path, before its file is looked at. */
export interface Finding {
  event: 'add' | 'change' | 'delete' | 'rename'
  entity: WatchedEntity | 'vault'
  path: string
  /** The former path, of a rename. */
  from?: string
}

/** Collects what happened in a vault folder and sends it in batches. */
export class WatchQueue {
  private findings: Finding[] = []
  private timer: NodeJS.Timeout | undefined
  /** When to send what waits, by the clock that nobody sets. */
  private earliest = 0
  private latest = 0
  private readonly sendInTurn = createTurns()

  constructor(
    private readonly vault: VaultFolder,
    private readonly send: (batch: WatchEvent[]) => void,
  ) {}

  add(finding: Finding): void {
    const now = performance.now()
    if (this.findings.length === 0) this.latest = now + LONGEST_DELAY
    if (finding.entity === 'folder' && finding.event !== 'rename') this.earliest = now + FOLDER_DELAY
    this.findings.push(finding)
    clearTimeout(this.timer)
    const due = Math.min(Math.max(now + PROCESS_DELAY, this.earliest), this.latest)
    this.timer = setTimeout(() => this.processQueue(), due - now)
  }

  clear(): void {
    clearTimeout(this.timer)
    this.findings = []
  }

  private processQueue(): void {
    const findings = inOrder(this.findings)
    this.findings = []
    // Batches are sent in their order, also when the files of one take long to read.
    void this.sendInTurn(async () => {
      const places = new Places()
      const events = await Promise.all(findings.map(finding => this.toEvent(finding, places)))
      const batch = events.filter(event => event !== null)
      if (batch.length) this.send(batch)
    })
  }

  /** Null for a file that is gone again: its removal, or its new path, is reported by itself. */
  private async toEvent({ event, entity, path, from }: Finding, places: Places): Promise<WatchEvent | null> {
    const { id: vaultId, register } = this.vault
    if (entity === 'vault') return { event: event === 'add' ? 'add' : 'delete', entity, path, data: { vaultId } }

    const order = event === 'add' || event === 'rename' ? places.next(dirname(path)) : undefined
    const entry = { ...(await readEntry(path, entity)), order: await order }
    if (event !== 'rename' && event !== 'delete' && !entry.updatedAt) {
      register.registerMiss(path)
      return null
    }
    if (event !== 'rename') return { event, entity, path, data: { ...entry, vaultId } }
    const old = toEntry(from ?? path, null, entity === 'folder')
    return { event, entity, path, data: { vaultId, from: old, to: entry } }
  }
}

/**
 * Renames come first and in the order in which they happened, since the second can start from the path that the first
 * led to. Then everything else, folders before what lies in them, and nothing twice.
 */
function inOrder(findings: Finding[]): Finding[] {
  const seen = new Set<string>()
  const renames = findings.filter(({ event }) => event === 'rename')
  const others = findings
    .filter(({ event }) => event !== 'rename')
    .toSorted((a, b) => a.path.length - b.path.length)
    .filter(({ event, entity, path }) => {
      const key = `${event}-${entity}-${path}`
      return !seen.has(key) && seen.add(key)
    })
  return [...renames, ...others]
}

async function readEntry(path: string, entity: WatchedEntity): Promise<FolderEntry> {
  const status: Stats | null = await lstat(path).catch(() => null)
  const entry = toEntry(path, status, entity === 'folder')
  return status ? addConfiguration(entry).catch(() => entry) : entry
}

/** Gives new files their place in the order of their folder: after all that it holds. */
class Places {
  private readonly counts = new Map<string, Promise<number>>()
  private readonly given = new Map<string, number>()

  async next(folder: string): Promise<number | undefined> {
    const count = this.counts.get(folder) ?? readdir(folder).then(names => names.length)
    this.counts.set(folder, count)
    const given = this.given.get(folder) ?? 0
    this.given.set(folder, given + 1)
    return count.then(
      entries => (entries + given) * ORDER_STEP,
      () => undefined,
    )
  }
}
