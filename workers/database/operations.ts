import type { Handlers } from '@/shared/bus'
import type { DatabaseOperations } from '@/shared/bus/requests/database'
import { collectContentIds, referencePatterns } from '@/shared/pageHtml/patterns'
import type { WatchEvent } from '@/shared/vaultFolder'
import type { CommonFields } from './base/Fields'
import { listUnsafe } from './controller/listUnsafe'
import { logout } from './controller/logout'
import { mirrorVault } from './controller/mirrorVault'
import type { AnyRepository, DatabaseController } from './DatabaseController'
import { canArchive, resolveService } from './resolveService'

/** One function for each thing that the database is asked. */
export function createOperations(controller: DatabaseController): Handlers<DatabaseOperations> {
  const { configDatabase, vaults, folders, cloud, account, keys, sealing, context } = controller

  /** The answer of a table, or nothing for a table that nobody may ask. */
  async function inTable<Result>(
    { table, vaultId = '' }: { table: string; vaultId?: string },
    ask: (repository: AnyRepository, vaultId: string) => Promise<Result>,
    nothing = undefined as Result,
  ): Promise<Result> {
    const repository = resolveService(controller, table)
    if (!repository) return undefined as Result
    return unlessDeleted(vaultId, nothing, async () => {
      if (vaultId) await vaults.require(vaultId)
      return ask(repository, vaultId)
    })
  }

  /** Whoever still asks for a vault that has just been deleted would wait for an answer in vain. */
  async function unlessDeleted<Result>(vaultId: string, nothing: Result, ask: () => Promise<Result>): Promise<Result> {
    try {
      return vaults.isDeleted(vaultId) ? nothing : await ask()
    } catch (error) {
      if (vaults.isDeleted(vaultId)) return nothing
      throw error
    }
  }

  return {
    'database list': ({ query, cursor, limit, ...asked }) =>
      controller.idleTime.during(async () =>
        inTable(
          asked,
          async (repository, vaultId) => {
            const records = await repository.list(vaultId, query, undefined, cursor, limit)
            if (cursor !== undefined) repository.indexes.offer(vaultId, records)
            return records.map(withoutMarkdown)
          },
          [],
        ),
      ),
    'database list ids': asked =>
      inTable(asked, async (repository, vaultId) => (await repository.table(vaultId).listKeys()) as string[], []),
    'database list heads': ({ cursor, limit, ...asked }) =>
      controller.idleTime.during(() =>
        inTable(
          asked,
          async (repository, vaultId) => {
            const heads = await repository.listHeads(vaultId, cursor, limit)
            repository.indexes.offerHeads(vaultId, heads)
            return heads
          },
          [],
        ),
      ),
    'database list read': async ({ cursor, limit, ...asked }) => {
      await controller.folders.whenNamed(asked.vaultId ?? '')
      return controller.idleTime.during(() =>
        inTable(asked, (_, vaultId) => controller.Documents.listRead(vaultId, cursor, limit), []),
      )
    },
    'database list unsafe': asked => inTable(asked, (_, vaultId) => listUnsafe(context, vaultId), []),
    'database tell names': async ({ table, vaultId = '' }) => {
      folders.hurryNames(vaultId)
      if (await vaults.isLocked(vaultId)) return false
      await inTable({ table, vaultId }, ({ indexes }) => indexes.tellNames(vaultId))
      return true
    },
    'database list by ids': ({ ids, ...asked }) =>
      inTable(asked, (repository, vaultId) => repository.listByIds(vaultId, ids), []),
    'database list by query': ({ query, ...asked }) =>
      inTable(asked, (repository, vaultId) => repository.listByQuery(vaultId, query), []),
    'database retireve': ({ id, ...asked }) =>
      inTable(asked, (repository, vaultId) => repository.retrieve(vaultId, id)),
    'database save': ({ entity, meta, ...asked }) =>
      inTable(asked, async (repository, vaultId) => withoutMarkdown(await repository.save(vaultId, entity, meta))),
    'database create bulk': ({ entity, meta, ...asked }) =>
      inTable(asked, async (repository, vaultId) => {
        await repository.saveBulk(vaultId, entity, meta)
      }),
    'database delete': ({ entity, meta, ...asked }) =>
      inTable(asked, (repository, vaultId) => {
        const record = typeof entity === 'string' ? { id: entity } : entity
        return repository.delete(vaultId, record, meta)
      }),
    'database delete bulk': ({ entity, meta, ...asked }) =>
      inTable(asked, (repository, vaultId) => repository.deleteBulk(vaultId, entity, meta)),
    'database delete batch': ({ query, meta, ...asked }) =>
      inTable(asked, (repository, vaultId) => repository.deleteByQuery(vaultId, query, meta)),
    'database archive': ({ entity, meta, ...asked }) =>
      inTable(asked, async (repository, vaultId) => {
        if (canArchive(repository)) return repository.archive(vaultId, entity, meta)
      }),
    'database get available filepath': ({ filepathBase, ext }) => controller.Images.reserveFilepath(filepathBase, ext),

    'database initialize': () => {},
    'database initialize config database': () => controller.initializeVelnorConfigDB(),
    'database initialize available vaults': () => controller.initializeAvailableVaults(),
    'database get active vault': () => configDatabase.getActiveVault(),
    'database set active vault': ({ id }) => configDatabase.setActiveVault(id),
    'database get user': () => account.getUser(),
    'database initialize user': credentials => account.initializeUser(credentials),

    'database initialize sync': () => cloud.initializeSync(),
    'database initialize vaults sync': () => cloud.initializeVaultsSync(),
    'database connect sync': () => cloud.connectAllSync(),
    'database disconnect sync': ({ vault }) => cloud.disconnectSync(vault),
    'database register config sync protocol': () => cloud.connectAllSync(),
    'database register sync protocol': ({ vaultId }) => cloud.followVault(vaultId),
    'database unregister sync protocol': ({ vaultId }) => cloud.leaveCloud(vaultId),
    'database count unsent changes': () => cloud.countUnsentChanges(),
    'database get public address': async ({ vaultId, table, id }) =>
      (await (await vaults.require(vaultId)).sync.publicAddressOf(table, id)) ?? '',
    'database logout': () => logout(context),
    'database connected vaults': () => cloud.connectedVaults(),
    'database is vault connected': ({ vaultId }) => cloud.isVaultConnected(vaultId),
    'database is vault locked': ({ vaultId }) => vaults.isLocked(vaultId),

    'database keep version': ({ vaultId, page }) =>
      unlessDeleted(vaultId, undefined, async () => {
        await vaults.require(vaultId)
        await controller.Versions.addVersion(vaultId, controller.Versions.createVersion(vaultId, page), true)
      }),

    'database delete vault': ({ vault }) => vaults.deleteVault(vault),
    'database load new vault': ({ vaultId }) => folders.importVault(vaultId),
    'database load vault changes': vault => folders.importLocalChanges(vault),
    'database sync content to device': ({ vault }) => folders.syncContentToDevice(vault),
    'database find moved vault': ({ filepath }) => folders.findMoved(filepath),
    'database note owners': () => folders.noteAllOwners(),
    'database pace files': ({ isWriting }) => context.$deviceService.Documents.files.pace.setFree(!isWriting),
    'database leave page': ({ id }) => context.$deviceService.Documents.files.pace.leave(id),
    'database await file': ({ vaultId, id }) => context.$deviceService.Documents.files.settled(vaultId, id),
    'database remove filepath from entities': ({ vaultId }) => folders.removeFilepaths(vaultId),
    'database mirror vault': ({ vault }) => mirrorVault(context, vault),
    'file-watcher-batch': ({ events }) => folders.processWatchEvents(events as WatchEvent[]),
    'convert-to-md': async ({ contents, vaultId }) => {
      const linkedIds = contents.flatMap(content => collectContentIds(content, referencePatterns.links))
      await inTable({ table: 'documents', vaultId }, ({ indexes }) => indexes.introduce(vaultId, linkedIds))
      const entity = contents.map(content => ({ content, vaultId }))
      return context.invoke('utils', 'utils parse html to md', { vaultId, entity, callerContext: 'convert-to-md' })
    },
    'database accept remote changes': ({ vaultId, changes }) => folders.acceptRemoteChanges(vaultId, changes),
    'database accept local changes': ({ vaultId, changes }) => folders.acceptLocalChanges(vaultId, changes),
    'database import markdown': ({ vaultId, filepaths, folderId }) =>
      folders.importUsingFilepaths(vaultId, filepaths, folderId),

    'database restore session key': ({ data, userId }) => keys.restoreSessionKey(data, userId),
    'database did restore session key': () => keys.isEncryptionUnlocked,
    'database unlock encrypted vaults': ({ data }) => keys.unlockPrivateKeys(data),
    'database needs former keys': () => keys.needsFormerKeys(),
    'database store key set': ({ sealed, data, isRecovered }) => keys.storeKeySet(sealed, data, isRecovered),
    'database get keys for edits': () => keys.unlocked?.deriveKeys('unsaved edits') ?? null,
    // Answered before the run is over, which may take longer than anybody waits. Nothing leaves unsealed meanwhile.
    'database enable encryption on vault': ({ vaultId }) => cloud.followVault(vaultId),
    'database enable encryption': () => sealing.encryptAllRemoteVaults(),
    'database retrieve decrypted image': ({ vaultId, entity }) =>
      unlessDeleted(vaultId, null, async () => {
        await vaults.require(vaultId)
        return controller.Images.bytes.readForWindow(vaultId, entity.id)
      }),
    'database create recovery key': () => keys.createRecoveryKey(),
    'database get private keys from recovery': ({ id, recoveryKey }) =>
      keys.decryptAndVerifyRecoveryKey(id, recoveryKey),
    'database decrypt': ({ data }) => controller.Integrations.open('', data),

    'database get relevant content': ({ vaultId, propertiesMatch }) =>
      controller.assistantContent.getRelevantContent(vaultId, propertiesMatch),
    'database get integration myself': ({ vaultId }) => controller.assistantContent.getMyselfFromIntegrations(vaultId),
  }
}

/** Half of a page, and only files and search have a use for it. */
function withoutMarkdown({ mdContent: _mdContent, ...fields }: CommonFields): { id: string } {
  return fields
}
