import { defineStore } from 'pinia'
import { computed, shallowReactive } from 'vue'
import { useServices } from '@/services'
import { colorTable, CloudVaultState, DEFAULT_VAULT_COLOR, type ColorId, type SyncStatusCode } from '@/shared/constants'
import { runsInBrowser } from '@/shared/platform'
import type { VaultPreferences } from '@/shared/records'
import { useAppSettingsStore } from '../appSettings/useAppSettingsStore'
import { useDocumentStore } from '../document/useDocumentStore'
import { useIntegrationStore } from '../integration/useIntegrationStore'
import { asList, type Change } from '../records/changes'
import { lookup } from '../records/getters'
import { createOnboarding } from '../root/createOnboarding'
import { useSyncStatusStore } from '../syncStatus/useSyncStatusStore'
import { createVaultOpening } from './openVault'
import { useKnownVaults, type WindowVault } from './useKnownVaults'

export type { VaultTarget } from './openVault'
export type { WindowVault }

export interface VaultProgress {
  state: CloudVaultState
  info?: { loaded?: number; total?: number; timeRemaining?: number; message?: string; [field: string]: unknown }
}
export interface VaultStatus {
  cloudStatus?: VaultProgress
  deviceStatus?: VaultProgress
  status?: VaultProgress
  /** Whether the vault's folder cannot be found: it was deleted, or its disk is not plugged in. */
  isFolderAway?: boolean
  /** A file in the vault's folder that may not be changed: it is protected, or another program holds it. */
  refusedFile?: string | null
  /** Whether the folder is being compared with the vault, which can bring thousands of records. */
  isImporting?: boolean
  /** Whether the search knows the names of all that the import brings. */
  areNamesKnown?: boolean
  /** Whether the vault has not come from the cloud yet, or not all of it. */
  isAwaited?: boolean
}
/** What the database reports: a vault, or only how its sync goes on. */
type ReportedVault = Change<WindowVault> & { isStatusUpdate?: boolean }

const loadingStates: CloudVaultState[] = [
  CloudVaultState.CLOUD_VAULT_LOADING,
  CloudVaultState.IMPORTING_NEW_VAULT,
  CloudVaultState.ENCRYPTING_VAULT,
]

/** The vaults this device knows, and the one that is open. */
export const useVaultStore = defineStore('vault', () => {
  const services = useServices()
  const known = useKnownVaults()
  const { vaults, activeId, arrivingIds, unnamedIds } = known.writable
  const syncCodes = shallowReactive(new Map<string, SyncStatusCode>())
  const statuses = shallowReactive(new Map<string, VaultStatus>())
  const opening = createVaultOpening(services, { vaults, activeId, syncStatus })

  const active = computed((): WindowVault | null => known.active)

  /** A colour that can be painted with. Some vaults store the id of a colour instead. */
  function color(id: string): string {
    const stored = vaults.get(id)?.color ?? DEFAULT_VAULT_COLOR
    return colorTable[stored as ColorId]?.[useAppSettingsStore().theme].COLOR ?? stored
  }

  function vaultStatus(id: string): VaultStatus | null {
    return statuses.get(id) ?? null
  }
  /** How far the open vault is loaded; null when all of it is there. */
  const loadingProgress = computed((): VaultProgress['info'] | null => {
    const { cloudStatus, deviceStatus, status } = vaultStatus(activeId.value ?? '') ?? {}
    return [cloudStatus, deviceStatus, status].find(part => part && loadingStates.includes(part.state))?.info ?? null
  })
  function syncStatus(id: string): SyncStatusCode | null {
    return syncCodes.get(id) ?? null
  }

  /**
   * Only "new" counts as a status here. A screen may have copied the record while the vault was being created, and
   * would set it back to that state.
   */
  async function update({ status, ...change }: Change<WindowVault>): Promise<void> {
    if (status === 'new') return create(change)
    vaults.merge(change)
    await save(change)
  }

  async function create(vault: Change<WindowVault>): Promise<void> {
    if (vaults.list.length === 0 && runsInBrowser(services.config)) void askForLastingStorage()
    vaults.merge({ ...vault, status: 'creating' })
    try {
      await save(vault)
    } catch (error) {
      vaults.delete([vault.id])
      throw error
    }
    vaults.merge({ id: vault.id, status: 'created' })
    services.tracking.trackEvent('vault', { action: 'create', entity_id: vault.id, type: vault.type })
  }

  /** Asks the browser to keep the databases. It may throw them away otherwise when the disk is nearly full. */
  async function askForLastingStorage(): Promise<void> {
    // Pages that came over plain http have no `navigator.storage`.
    await (navigator.storage as StorageManager | undefined)?.persist().catch(() => false)
  }

  async function save({ toBeDeleted: _mark, ...vault }: Change<WindowVault>): Promise<void> {
    await services.workers.database.Vaults.save('', vault)
  }

  async function indexedDBUpdate(reported: ReportedVault | readonly ReportedVault[]): Promise<void> {
    const batch = asList(reported)
    for (const { isStatusUpdate: _flag, ...vault } of batch) {
      const isOnlyProgress = Object.keys(vault).every(field => field === 'id' || field === 'status')
      if (!isOnlyProgress) vaults.merge(vault)
    }
    const [first] = batch
    // Whoever is signing in, or making a vault, stays there when vaults arrive from the cloud.
    if (services.router.currentRoute.value.meta.opensVaultItself) return
    if (first && !activeId.value && !batch.some(vault => vault.isStatusUpdate)) await opening.activate(first.id)
  }

  async function indexedDBDelete(ids: string | readonly string[]): Promise<void> {
    const remaining = await opening.storedActiveVault()
    forget(asList(ids))
    if (remaining?.id !== activeId.value) await opening.open(remaining && { id: remaining.id, redirect: true })
  }

  async function deleteVault(id: string): Promise<void> {
    if (!vaults.get(id)) return
    if (vaults.list.length === 1) {
      vaults.merge({ id, toBeDeleted: true })
      await services.router.push(`/no-vault?id=${id}`)
      return
    }
    await removeVault(id)
    useIntegrationStore().deleteVaultIntegrations(id)
    const remaining = await opening.storedActiveVault()
    if (remaining && remaining.id !== activeId.value) await opening.activate(remaining.id)
  }

  /**
   * Opens no other page, since the one that calls this goes on by itself. Otherwise somebody who is signed in would be
   * sent to the sign-in.
   */
  async function deleteLastVault(id: string): Promise<void> {
    if (!vaults.get(id)?.toBeDeleted) return
    await removeVault(id)
    if (activeId.value === id) opening.leave()
  }

  async function removeVault(id: string): Promise<void> {
    await services.workers.database.Vaults.delete('', { id })
    forget([id])
  }

  /** Unsaved changes of these vaults are dropped, since their databases are gone. */
  function forget(ids: readonly string[]): void {
    vaults.delete(ids)
    for (const id of ids) useDocumentStore().discardEdits(id)
  }

  /** After a sign-out only the vaults of this device stay. */
  async function removeSyncedVaults(): Promise<void> {
    const [first] = local.value
    if (first && active.value?.type !== 'local') await opening.activate({ id: first.id, redirect: false })
    forget(vaults.list.filter(vault => vault.type === 'remote').map(({ id }) => id))
    if (!first) opening.leave()
  }

  async function createCloudVault(name: string): Promise<void> {
    const now = new Date().toISOString()
    const id = crypto.randomUUID()
    const vault = { id, name, type: 'remote', color: DEFAULT_VAULT_COLOR, createdAt: now, updatedAt: now } as const
    await update({ ...vault, status: 'new' })
    await opening.activate({ id, redirect: false })
    await createOnboarding(services, id)
  }

  function setSyncStatus({ status, vaultId }: { status: SyncStatusCode; vaultId: string }): void {
    syncCodes.set(vaultId, status)
    if (vaultId === activeId.value) useSyncStatusStore().set(status)
  }

  function setVaultStatus({ vaultId, ...status }: VaultStatus & { vaultId: string }): void {
    const { isImporting, areNamesKnown, isAwaited, cloudStatus } = { ...statuses.get(vaultId), ...status }
    statuses.set(vaultId, { ...statuses.get(vaultId), ...status })
    // Without a connection nothing comes, however long somebody waits.
    const isLoading = isAwaited && cloudStatus?.state === CloudVaultState.CLOUD_VAULT_LOADING
    arrivingIds[isImporting || isLoading ? 'add' : 'delete'](vaultId)
    unnamedIds[(isImporting && !areNamesKnown) || isLoading ? 'add' : 'delete'](vaultId)
  }

  const local = computed((): readonly WindowVault[] => vaults.list.filter(vault => vault.type === 'local'))

  return {
    list: computed((): readonly WindowVault[] => vaults.list),
    byId: lookup(known.byId),
    active,
    activeVaultId: computed((): string | null => activeId.value),
    local,
    isActiveLocal: computed((): boolean => active.value?.type === 'local'),
    color: lookup(color),
    preferences: computed((): VaultPreferences => known.preferences),
    vaultStatus: lookup(vaultStatus),
    loadingProgress,
    /** Whether the open vault takes longer than usual to be read. Until then it looks empty. */
    isLate: computed((): boolean => opening.isLate.value),
    syncStatus: lookup(syncStatus),

    /** Resolves when the stored vaults have been read. Before that, an empty list does not mean that there are none. */
    whenListed: opening.whenListed,
    initialize: opening.initialize,
    routeWithoutVault: opening.routeWithoutVault,
    activate: opening.activate,
    reloadData: opening.reloadData,
    clearStoreVaultData: opening.clearStoreVaultData,
    removeSyncedVaults,
    update,
    indexedDBUpdate,
    indexedDBDelete,
    delete: deleteVault,
    deleteLastVault,
    createWebVault: (): Promise<void> => createCloudVault('Web Vault'),
    createMobileVault: (): Promise<void> => createCloudVault('Mobile Vault'),
    setSyncStatus,
    setVaultStatus,
  }
})
