import { CloudVaultState } from '@/shared/constants'
import type { Vault } from '@/shared/records'
import { KeyedQueue } from '@/shared/timing'
import type { PathEvent, RenameEvent, WatchEvent } from '@/shared/vaultFolder'
import type { WorkerContext } from '../context'
import { reportUnlessClosed } from '../layer/errors'
import { applyFolderSettings } from './applyFolderSettings'
import { ImportProgress } from './ImportProgress'
import { refreshImages } from './refreshImages'
import { VaultImporter, type WatchedChanges } from './VaultImporter'

/** Milliseconds. By then the file writes have been repeated that the host refused while others moved things. */
const UNTIL_AT_REST = 12_000

/** What happens when a whole vault folder goes or comes back, or has to be compared once more (`FolderKeeper`). */
interface WholeFolders {
  reportAway(vaultId: string, isFolderAway: boolean): void
  catchUp(vault: Vault): Promise<boolean>
  importLocalChanges(vault: Vault): Promise<void>
}

/** Applies what others did in the vault folders to the records, batch by batch. */
export class WatchEventProcessor {
  private readonly batches = new KeyedQueue()
  private readonly comparisons = new Map<string, ReturnType<typeof setTimeout>>()

  constructor(
    private readonly context: WorkerContext,
    private readonly folders: WholeFolders,
  ) {}

  /** All events of a batch belong to one vault. Batches of a vault follow one another. */
  processWatchEvents({ events }: { events: WatchEvent[] }): Promise<void> {
    const vaultId = events[0]?.data.vaultId
    if (!vaultId) return Promise.resolve()
    return this.batches.run(vaultId, () => this.apply(vaultId, events))
  }

  private async apply(vaultId: string, events: WatchEvent[]): Promise<void> {
    const vault = await this.context.$deviceService.Vaults.retrieve('', vaultId)
    if (!vault) return

    const reporter = new ImportProgress(vaultId)
    this.context.$deviceService.registerProgressListeners(reporter, CloudVaultState.IMPORTING_NEW_CHANGES)
    const importer = new VaultImporter(this.context, vault, reporter)

    const moves = events.filter(event => event.event === 'rename')
    const changes = events.filter(isPathEvent)
    if (moves.length || changes.length) await this.applyFiles(vault, importer, moves, changes)
    for (const { data } of events.filter(event => event.event === 'late')) {
      const { id, before, written } = data
      await this.context.$deviceService.Documents.takeIn(vaultId, id, written, { mdContent: before }, true)
    }
    const vaultEvent = events.findLast(event => event.entity === 'vault')?.event
    if (vaultEvent === 'delete') this.folders.reportAway(vaultId, true)
    if (vaultEvent === 'add' && (await this.folders.catchUp(vault))) await importer.importChanges()
  }

  /**
   * While another program and the person both move things, every comparison may come too early for some of them. So one
   * more follows when both have stopped.
   */
  private compareLater(vault: Vault): void {
    clearTimeout(this.comparisons.get(vault.id))
    const compare = () => {
      this.folders.importLocalChanges(vault).catch(reportUnlessClosed(`Vault ${vault.id} could not be compared again`))
    }
    this.comparisons.set(vault.id, setTimeout(compare, UNTIL_AT_REST))
  }

  private async applyFiles(
    vault: Vault,
    importer: VaultImporter,
    moves: RenameEvent[],
    changes: PathEvent[],
  ): Promise<void> {
    const files = changes.filter(({ entity }) => entity !== 'config')
    const watched: WatchedChanges = {
      moves: moves.map(({ data }) => [data.from.filepath, data.to]),
      entries: files.filter(({ event }) => event !== 'delete').map(({ data }) => data),
      removed: files.filter(({ event }) => event === 'delete').map(({ path }) => path),
    }
    // Also when it fails.
    let isUnsettled = true
    try {
      isUnsettled = await importer.importWatched(watched)
    } finally {
      if (isUnsettled) this.compareLater(vault)
    }
    await applyFolderSettings(this.context, vault.id, changes)
    await refreshImages(this.context, vault.id, changes)
  }
}

function isPathEvent(event: WatchEvent): event is PathEvent {
  return event.event !== 'rename' && event.event !== 'late' && event.entity !== 'vault'
}
