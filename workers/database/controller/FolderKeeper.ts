import { groupBy } from 'lodash-es'
import { CloudVaultState } from '@/shared/constants'
import type { LocalConflict, Vault } from '@/shared/records'
import { atMost, KeyedQueue } from '@/shared/timing'
import type { WatchEvent } from '@/shared/vaultFolder'
import type { WorkerContext } from '../context'
import type { VaultDatabase } from '../databases/VaultDatabase'
import { ImportProgress, VaultImporter, WatchEventProcessor, type CompletionReport } from '../folder'
import { noteOwners } from '../folder/fileOwners'
import { finishFollowing, followFolder } from '../folder/followFolder'
import { isJoined, noteJoined } from '../folder/joinedFolder'
import { filedRepositories, settleOwedWrites } from '../folder/settleOwedWrites'
import { reportUnlessClosed } from '../layer/errors'
import { sendLateBytes } from '../sync/push/sendLateBytes'
import { RunningImports } from './RunningImports'

/** As many changes at once come from an unpacked archive or a checkout, not from somebody who is writing. */
const MANY = 50

/** Milliseconds. On a slow line the files count before the cloud has answered. */
const LONGEST_HEARING = 2000

/** Milliseconds. A drive may not answer. Then it counts whether the folder was there before. */
const LONGEST_LOOK = 500

/** Keeps the vaults' databases and their folders on disk in step, in both directions. */
export class FolderKeeper {
  readonly watcher: WatchEventProcessor
  private readonly awayIds = new Set<string>()
  /** By vault id. */
  private readonly imports = new Map<string, RunningImports>()
  private readonly hearing = new KeyedQueue()

  constructor(private readonly context: WorkerContext) {
    this.watcher = new WatchEventProcessor(context, this)
  }

  /** Changes seen by the host wait until the vault's records are in their present form. */
  async processWatchEvents(events: WatchEvent[]): Promise<void> {
    const vaultId = events[0]?.data.vaultId
    if (!vaultId) return
    const { vaults } = this.context.$deviceService
    const database = await vaults.require(vaultId)
    await database.started
    await this.hearing.run(vaultId, () => this.hearCloud(database))
    const work = () =>
      vaults.inTurn(vaultId, async () => {
        // A vault that has just left its folder has nothing to do with it any more.
        if (database.filepath) await this.watcher.processWatchEvents({ events })
      })
    await (events.length > MANY ? this.importsOf(vaultId).during(work) : work())
  }

  /**
   * The files may come from a folder on another device. Then the cloud knows what has become of their pages, and none of them
   * is made anew here.
   */
  private async hearCloud({ vault, sync }: VaultDatabase): Promise<void> {
    if (vault.type === 'remote') await atMost(LONGEST_HEARING, sync.fetchNow())
  }

  /** The first load of a whole folder. */
  importVault(vaultId: string): Promise<void> {
    return this.withVault(vaultId, async (vault, onNamed) => {
      if (!vault.filepath) return
      const reporter = this.createReporter(vaultId, CloudVaultState.IMPORTING_NEW_VAULT)
      reporter.on('named', onNamed)
      await this.createMDImporter(vault, reporter).importUsingFilepath(vault.filepath, { copy: false })
      this.noteOwnersSoon(vaultId)
    })
  }

  /** Files and folders that the user chose: they are copied into the vault. */
  importUsingFilepaths(vaultId: string, filepaths: string[], folderId?: string | null): Promise<void> {
    return this.withVault(vaultId, async vault => {
      const reporter = this.createReporter(vaultId, CloudVaultState.IMPORTING_NEW_CHANGES)
      reporter.on('complete', report => this.tellImported(report))
      this.tell('Importing...')
      await this.createMDImporter(vault, reporter).importUsingMultipleFilepaths(filepaths, folderId)
    })
  }

  /**
   * Imports what other programs did while nobody watched the folder. Before that, owed writes are made up for. While this
   * waits for `itsTime`, it has its turn already, and the vault counts as one that is being imported.
   */
  importLocalChanges({ id, filepath }: Vault, itsTime = () => Promise.resolve()): Promise<void> {
    if (!filepath) return Promise.resolve()
    return this.withVault(id, async (stored, onNamed) => {
      await itsTime()
      const vault = await finishFollowing(this.context, stored)
      if (!(await this.catchUp(vault))) return
      const reporter = this.createReporter(id, CloudVaultState.IMPORTING_NEW_CHANGES)
      reporter.on('named', onNamed)
      await this.createMDImporter(vault, reporter).importChanges()
      this.noteOwnersSoon(id)
    })
  }

  /**
   * Writes what the folder lacks. That is the whole vault if the folder was made anew. False when the folder is not
   * there.
   */
  async catchUp(vault: Vault): Promise<boolean> {
    const { id } = vault
    if (!(await this.lookForFolder(vault))) return false
    const isToJoin = await this.isToJoin(id)
    if (isToJoin) await this.join(vault)
    await this.settleOwedWrites(id)
    await this.context.$deviceService.Projects.finishArchiving(id)
    if ((await this.context.invoke('deviceService', 'vault:isBlank', { id })).payload) {
      if (!isToJoin) await this.writeAll(vault)
      await this.context.invoke('deviceService', 'vault:markFilled', { id })
    }
    await this.context.$deviceService.Images.placeAgain(id)
    if (vault.type === 'remote') await sendLateBytes(this.context, id)
    return true
  }

  /** Whether the vault's folder is there. The window is told as well. */
  async lookForFolder(vault: Vault): Promise<boolean> {
    const { payload: isThere } = await this.context.invoke('deviceService', 'vault:exists', vault)
    this.reportAway(vault.id, !isThere)
    return isThere
  }

  /**
   * The person opens a folder. Answers the vault that has it, because it was missing and this is plainly its folder. Read as a
   * new vault, everything would be there twice.
   */
  async findMoved(path: string): Promise<string> {
    const { Vaults, vaults } = this.context.$deviceService
    for (const vault of await Vaults.list('')) {
      const { id, filepath } = vault
      if (!filepath || (await vaults.isLocked(id))) continue
      await atMost(LONGEST_LOOK, this.lookForFolder(vault))
      if (!this.awayIds.has(id)) continue
      const database = await vaults.require(id)
      await database.started
      if (!(await vaults.inTurn(id, () => followFolder(this.context, id, path)))) continue
      this.importLocalChanges({ ...vault, filepath: path }).catch(
        reportUnlessClosed(`The folder of vault ${id} has moved, and was not compared`),
      )
      return id
    }
    return ''
  }

  settleOwedWrites(vaultId: string): Promise<void> {
    return settleOwedWrites(this.context, vaultId)
  }

  /** Some file could just be written, so the others may be as well. */
  hastenOwedWrites(vaultId: string): void {
    this.reportAway(vaultId, false)
    for (const repository of filedRepositories(this.context)) repository.files.hasten(vaultId)
  }

  /**
   * Matches the vault with the folder that it has just got, or got back. The folder may hold the vault's files already.
   */
  syncContentToDevice({ id }: Vault): Promise<void> {
    return this.withVault(id, async vault => {
      if (await this.context.$deviceService.cloud.hasRecordsOf(vault)) return this.joinAfterSync(vault)
      if (await this.lookForFolder(vault)) await this.join(vault)
    })
  }

  /** The vault's records are still to come from the cloud. */
  joinAfterSync(vault: Vault): void {
    const database = this.context.$deviceService.vaultDatabases.require(vault.id)
    database.awaitsJoin = true
    database.sync.wholeSyncPromise
      .then(() => this.syncContentToDevice(vault))
      .catch(reportUnlessClosed(`The folder of vault ${vault.id} could not be taken up`))
  }

  /** Before vaults lose their databases. Of one that cannot be read, the host has an older list. */
  async noteAllOwners(): Promise<void> {
    const databases = this.context.$deviceService.vaultDatabases.list()
    await Promise.allSettled(databases.map(({ name }) => noteOwners(this.context, name)))
  }

  /** Called when somebody searches. */
  hurryNames(vaultId: string): void {
    this.importsOf(vaultId).hurryNames()
  }

  /** Resolves when the search knows the names of all files in the vault's folder, or when that takes too long. */
  whenNamed(vaultId: string): Promise<void> {
    return this.importsOf(vaultId).whenNamed()
  }

  /** In a moment when nobody waits for the database. */
  private noteOwnersSoon(vaultId: string): void {
    this.context.$deviceService.idleTime
      .come()
      .then(() => noteOwners(this.context, vaultId))
      .catch(unlessNoted(vaultId))
  }

  /**
   * Whether records and files are still to be matched. That may have been cut short, because the folder went away or
   * the application ended.
   */
  private async isToJoin(vaultId: string): Promise<boolean> {
    const { Documents, Projects } = this.context.$deviceService
    const known = await isJoined(Documents.database(vaultId))
    if (known !== undefined) return !known
    const tables = [Documents, Projects].map(repository => repository.table(vaultId))
    const counts = await Promise.all(tables.map(async table => (await table.count()) > (await table.count('filepath'))))
    return counts.includes(true)
  }

  private async join(vault: Vault): Promise<void> {
    const database = this.context.$deviceService.vaultDatabases.require(vault.id)
    // What is being saved gets no path. It has to be stored before all that has none is looked for.
    await database.places.alone(() => {
      database.awaitsJoin = false
      return Promise.resolve()
    })
    await noteJoined(database, false)
    const reporter = this.createReporter(vault.id, CloudVaultState.IMPORTING_NEW_CHANGES)
    await this.createMDImporter(vault, reporter).adoptFolder()
    await this.writeAll(vault)
    await noteJoined(database, true)
    this.noteOwnersSoon(vault.id)
  }

  private async writeAll(vault: Vault): Promise<void> {
    const { Projects, Images, Documents } = this.context.$deviceService
    const reporter = this.createReporter(vault.id, CloudVaultState.IMPORTING_NEW_CHANGES)
    const total = { written: 0, failed: 0 }
    reporter.start()
    for (const repository of [Projects, Images, Documents]) {
      const { written, failed } = await repository.syncAllToDevice(vault, reporter)
      total.written += written
      total.failed += failed
    }
    reporter.done()
    if (total.written > 0) this.tell(`Synced ${total.written} items to device`)
    if (total.failed > 0) this.tell(`${total.failed} items are not written yet. They are tried again.`)
  }

  /** In these conflicts the files win: the records are deleted, and imported again from the folder. */
  async acceptLocalChanges(vaultId: string, conflicts: LocalConflict[]): Promise<void> {
    const { $deviceService } = this.context
    for (const [kind, rows] of Object.entries(groupBy(conflicts, 'kind'))) {
      await $deviceService.dbResolver().resolve(kind)?.deleteBulk(vaultId, rows, { writeToDevice: false })
    }
    await $deviceService.LocalConflicts.deleteBulk(vaultId, conflicts)
    const { vault } = await $deviceService.vaults.require(vaultId)
    await this.importLocalChanges(vault)
  }

  /** In these conflicts the records win: their files are written anew, folders first. */
  acceptRemoteChanges(vaultId: string, conflicts: LocalConflict[]): Promise<void> {
    return this.withVault(vaultId, async () => {
      const { Projects, Documents, Events, LocalConflicts } = this.context.$deviceService
      const idsOf = (kind: LocalConflict['kind']) => conflicts.filter(row => row.kind === kind).map(({ id }) => id)
      await Projects.rewrite(vaultId, idsOf('folder'))
      await Documents.rewrite(vaultId, idsOf('document'))
      await Events.rewrite(vaultId, idsOf('event'))
      await LocalConflicts.deleteBulk(vaultId, conflicts)
    })
  }

  /**
   * The vault gives up its folder, where the files stay. A running import is waited for, since it would set paths
   * again.
   */
  removeFilepaths(vaultId: string): Promise<void> {
    const { vaults } = this.context.$deviceService
    return vaults.inTurn(vaultId, async () => {
      await noteOwners(this.context, vaultId).catch(unlessNoted(vaultId))
      for (const repository of filedRepositories(this.context)) await repository.removeFilepaths(vaultId)
      const database = await vaults.require(vaultId)
      await database.forgetOwedWrites()
      await noteJoined(database, false)
    })
  }

  createMDImporter(vault: Vault, reporter: ImportProgress): VaultImporter {
    return new VaultImporter(this.context, vault, reporter, { batchSize: 50 })
  }

  private createReporter(vaultId: string, state: CloudVaultState): ImportProgress {
    const reporter = new ImportProgress(vaultId)
    this.context.$deviceService.registerProgressListeners(reporter, state)
    return reporter
  }

  /** With the vault's record as it is stored; nothing happens for a vault that is gone. */
  private withVault(vaultId: string, work: (vault: Vault, onNamed: () => void) => Promise<void>): Promise<void> {
    const { vaults, Vaults } = this.context.$deviceService
    return this.importsOf(vaultId).during(onNamed =>
      vaults.inTurn(vaultId, async () => {
        const vault = await Vaults.retrieve('', vaultId)
        if (!vault) return
        await vaults.register(vault).open()
        await work(vault, onNamed)
      }),
    )
  }

  private importsOf(vaultId: string): RunningImports {
    const known = this.imports.get(vaultId)
    if (known) return known
    const imports = new RunningImports(status =>
      this.context.emit('store', 'dispatch:vault/setVaultStatus', { vaultId, ...status }),
    )
    this.imports.set(vaultId, imports)
    return imports
  }

  /** A disk may not be plugged in. The vault can be used, and its files are written when the disk is back. */
  reportAway(vaultId: string, isFolderAway: boolean): void {
    if (this.awayIds.has(vaultId) === isFolderAway) return
    this.awayIds[isFolderAway ? 'add' : 'delete'](vaultId)
    this.context.emit('store', 'dispatch:vault/setVaultStatus', { vaultId, isFolderAway })
  }

  private tellImported({ total, unsupported, data }: CompletionReport): void {
    if (unsupported > 0) {
      const bind = { total, unsupported, data }
      return this.context.emit('modalStack', 'show', { component: 'UnsupportedFilesModal', bind })
    }
    this.tell(total === 0 ? 'No files to import' : `Imported ${total} files`)
  }

  private tell(message: string): void {
    this.context.emit('toast', 'message', { message })
  }
}

function unlessNoted(vaultId: string): (error: unknown) => void {
  return reportUnlessClosed(`The host does not know to which records the files of vault ${vaultId} belong`)
}
