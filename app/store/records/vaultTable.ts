import { isEqual } from 'lodash-es'
import { computed, ref } from 'vue'
import { RepositoryClient } from '@/bus/database/RepositoryClient'
import { useServices } from '@/services'
import { isPathAlone } from '@/shared/records'
import { storeMissing } from '../storage/storeMissing'
import { useKnownVaults } from '../vault/useKnownVaults'
import { asList, type Change } from './changes'
import { createRecordSaver } from './createRecordSaver'
import { tellFailure } from './tellFailure'
import { RecordTable } from './RecordTable'

interface VaultRecord {
  id: string
  vaultId?: string
  filepath?: string | null
}

/** How records change on their way from and to the database, such as texts into dates. */
interface Conversion<Row> {
  read?: (stored: Row) => Row
  write?: (change: Change<Row & VaultRecord>) => Change<Row & VaultRecord>
}

/**
 * The records of one table of the open vault, for stores of small records such as folders, events and views. `refresh`
 * reads them, `save` changes them here and in the database, and `indexedDBUpdate` takes in what others have changed.
 */
export function useVaultTable<Row extends VaultRecord>(name: string, conversion: Conversion<Row> = {}) {
  const { read = row => row, write = change => change } = conversion
  const services = useServices()
  const { workers } = services
  const rows = new RecordTable<Row>()
  const saver = createRecordSaver(services, store)
  const isLoaded = ref(false)
  /** Others may just have changed them. They must not come back by that. */
  const leaving = new Set<string>()
  let latestLoad = 0

  function clear(): void {
    latestLoad++
    isLoaded.value = false
    rows.clear()
  }

  async function refresh(): Promise<void> {
    clear()
    const vaultId = activeVaultId()
    if (!vaultId) return

    const load = latestLoad
    const stored = await workers.database.list<Row>(vaultId, name)
    // An answer that comes after another vault was opened belongs to the former one.
    if (load !== latestLoad) return
    // A record that is here already was changed while the list was being read, and is newer.
    for (const row of stored) if (!rows.get(row.id)) rows.set(read(row))
    isLoaded.value = true
  }

  /** Changes the window's copy at once; resolves when the change is stored, and fails when it could not be. */
  async function save(change: Change<Row>): Promise<void> {
    const vaultId = show(change)
    if (vaultId) await store(vaultId, change)
  }

  /**
   * Like `save`, for callers that do not wait for the result: after a failure the person is told, and the change is
   * tried again.
   */
  async function saveUntilStored(change: Change<Row>): Promise<void> {
    const vaultId = show(change)
    if (vaultId) await saver.save(vaultId, change)
  }

  function show(change: Change<Row>): string | null {
    const vaultId = rows.get(change.id)?.vaultId ?? activeVaultId()
    if (vaultId) rows.merge({ ...change, vaultId })
    return vaultId
  }

  async function store(vaultId: string, change: Change<Row>): Promise<void> {
    const repository = new RepositoryClient<Row>(workers.database, name)
    const saved = await repository.save(vaultId, write({ ...change, vaultId }))
    // The database answers with the id alone if the record was deleted meanwhile. What is shown here are then only the
    // fields of this change.
    if (isEqual(saved, { id: change.id })) rows.delete(change.id)
    else keepFilepath(change.id, saved.filepath)
  }

  /** Puts the records back into the database after the browser has thrown it away (see `storage/storeAgain.ts`). */
  async function storeAgain(isOwn: (row: Row) => boolean = () => true): Promise<void> {
    const vaultId = activeVaultId()
    const own = rows.list.filter(isOwn).map(row => write({ ...row, vaultId: vaultId ?? undefined }))
    if (vaultId) await storeMissing(workers.database, name, vaultId, own)
  }

  /** The database chooses where a record lies in the vault folder. */
  function keepFilepath(id: string, filepath: string | null | undefined): void {
    const row = rows.get(id)
    if (row && filepath && filepath !== row.filepath) rows.set({ ...row, filepath })
  }

  /** The record leaves the screen at once. If the database cannot delete it, it comes back. */
  async function remove(id: string): Promise<void> {
    const row = rows.get(id)
    const vaultId = row?.vaultId ?? activeVaultId()
    indexedDBDelete(id)
    if (!vaultId) return
    leaving.add(id)
    try {
      await workers.database.delete(vaultId, id, name)
    } catch (error) {
      if (row && vaultId === activeVaultId()) rows.set(row)
      tellFailure(services, 'What you deleted could not be removed from the vault, and is back.')
      throw error
    } finally {
      leaving.delete(id)
    }
  }

  /**
   * Takes in what others have changed: files, other devices, integrations. Changes from here that are still on their
   * way to the database are newer, and stay.
   */
  function indexedDBUpdate(changed: Row | readonly Row[]): void {
    const vaultId = activeVaultId()
    for (const row of asList(changed)) {
      if (isPathAlone(row)) rows.mergeKnown(row)
      else if (!leaving.has(row.id) && (!row.vaultId || row.vaultId === vaultId))
        rows.merge({ ...read(row), ...saver.unstored(row.id) })
    }
  }

  function indexedDBDelete(ids: string | readonly string[]): void {
    saver.discard(asList(ids))
    rows.delete(asList(ids))
  }

  return {
    rows,
    isLoaded: computed(() => isLoaded.value),
    clear,
    refresh,
    save,
    saveUntilStored,
    storeAgain,
    remove,
    indexedDBUpdate,
    indexedDBDelete,
  }
}

function activeVaultId(): string | null {
  return useKnownVaults().activeVaultId
}
