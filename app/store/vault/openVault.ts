import { nextTick, shallowRef, watch, type ShallowRef } from 'vue'
import type { AppServices } from '@/services'
import { DatabaseOperation, ServiceKey, SyncStatusCode, TabType } from '@/shared/constants'
import type { Vault } from '@/shared/records'
import { giveWay } from '@/shared/timing'
import { useAppSettingsStore } from '../appSettings/useAppSettingsStore'
import { useUserStore } from '../account/useUserStore'
import { useDailyDocStore } from '../dailyDoc/useDailyDocStore'
import { useDocumentStore } from '../document/useDocumentStore'
import { useEventStore } from '../event/useEventStore'
import { useFolderStore } from '../folder/useFolderStore'
import { useImageStore } from '../image/useImageStore'
import { useIntegrationDataStore } from '../integrationData/useIntegrationDataStore'
import { useIntegrationStore } from '../integration/useIntegrationStore'
import { useLabelStore } from '../label/useLabelStore'
import { useLocalConflictsStore } from '../localConflicts/useLocalConflictsStore'
import type { RecordTable } from '../records/RecordTable'
import { useSyncStatusStore } from '../syncStatus/useSyncStatusStore'
import { readSavedLayout } from '../tabs/savedLayout'
import { useTabsStore } from '../tabs/useTabsStore'
import { useTasksStore } from '../tasks/useTasksStore'
import { useVaultConfigStore } from '../vaultConfig/useVaultConfigStore'
import { useVaultSettingsStore } from '../vaultSettings/useVaultSettingsStore'
import { useViewStore } from '../view/useViewStore'
import { keepSpareVaults, readSpareVaults } from './spareVaults'
import type { WindowVault } from './useKnownVaults'

declare module 'vue-router' {
  interface RouteMeta {
    /** This page can be used without a vault: whoever has none is not led away from it at the start. */
    needsNoVault?: boolean
    /**
     * This page opens a vault itself, after signing in for example. Those that arrive from the cloud meanwhile are not
     * opened.
     */
    opensVaultItself?: boolean
  }
}

/** Milliseconds. */
const USUAL_WAIT = 4000
const PAUSE_AFTER_FAILURE = 1000

export type VaultTarget = string | { id: string; redirect?: boolean }

interface VaultState {
  vaults: RecordTable<WindowVault>
  activeId: ShallowRef<string | null>
  syncStatus: (id: string) => SyncStatusCode | null
}

/** Opening a vault: the one before leaves the window completely, then the new one's data comes in stages. */
export function createVaultOpening(services: AppServices, { vaults, activeId, syncStatus }: VaultState) {
  let latestReload = 0
  /** Whether the open vault cannot be read yet, although that is taking longer than usual. */
  const isLate = shallowRef(false)
  let markListed = () => {}
  const listed = new Promise<void>(resolve => (markListed = resolve))

  /** Reads the stored vaults and opens the one that was open last. Whoever has none is led to make one. */
  async function initialize(redirect = true): Promise<void> {
    await listVaults()
    if (vaults.list.length === 0) {
      const { router } = services
      // While the first navigation is under way the router has no current route yet, so the address itself is looked
      // at.
      const { needsNoVault } = router.resolve(router.options.history.location).meta
      if (redirect && !needsNoVault) await router.push(routeWithoutVault())
    } else {
      useSyncStatusStore().clear(false)
      const active = (await storedActiveVault()) ?? vaults.list[0]!
      const ids = vaults.list.map(vault => vault.id)
      const recover = (readable: Promise<unknown>) => useDocumentStore().recoverEdits(ids, readable)
      await reloadData(active.id, recover).catch(reportFailedReload)
    }
    services.serviceRegistry.emit(ServiceKey.APP_EVENTS, 'emit', { event: 'vaults-initialized' })
  }

  async function listVaults(): Promise<void> {
    try {
      const stored = await services.workers.database.list<Vault>('', 'vaults')
      vaults.replaceAll(stored.length > 0 ? stored : await restoreVaults())
      watch(() => vaults.list, keepSpareVaults, { immediate: true })
    } finally {
      markListed()
    }
  }

  async function restoreVaults(): Promise<Vault[]> {
    const { serviceRegistry, workers } = services
    const restored = await Promise.all(readSpareVaults().map(vault => workers.database.Vaults.save('', vault)))
    // At its start the database compares each vault that it knows with its folder. These vaults may have come too late
    // for that, so it is asked to do it now.
    for (const vault of restored) {
      serviceRegistry.emit(ServiceKey.DATABASE, DatabaseOperation.LOAD_VAULT_CHANGES, { payload: vault })
    }
    const message = 'The database on this device was damaged. Your vaults are read again from their folders.'
    if (restored.length > 0) serviceRegistry.emit(ServiceKey.TOAST, 'message', { message })
    return restored
  }

  function routeWithoutVault(): string {
    if (!useUserStore().credentials?.accessToken) return '/auth/login'
    return services.config.platform === 'desktop' ? '/auth/vault' : '/auth/vault-setup'
  }

  function reportFailedReload(cause: unknown): void {
    const reason = cause instanceof Error ? cause.message : String(cause)
    const error = new Error(`Error while reloading data: ${reason}`, { cause })
    console.error(error)
    void services.serviceRegistry.forward(ServiceKey.CRASH_REPORT, 'trackError', error)
  }

  async function storedActiveVault(): Promise<Vault | null> {
    const { serviceRegistry } = services
    const vault = await serviceRegistry.invoke(ServiceKey.DATABASE, DatabaseOperation.GET_ACTIVE_VAULT)
    return vault && 'id' in vault ? (vault as Vault) : null
  }

  async function activate(target: VaultTarget): Promise<void> {
    const previousId = activeId.value
    const id = typeof target === 'string' ? target : target.id
    await open(target)
    if (previousId) {
      services.tabs.addToHistory({
        name: 'Vault',
        shouldCallForward: false,
        forward: () => open(target),
        backward: () => open(previousId),
      })
    }
    services.tracking.trackEvent('vault', { action: 'activate', entity_id: id })
  }

  async function open(target: VaultTarget | null): Promise<void> {
    if (target === null) return close()
    const { id, redirect = true } = typeof target === 'string' ? { id: target } : target
    if (id === activeId.value || !vaults.get(id)) return

    leaveVault()
    activeId.value = id
    if (redirect) await services.router.push('/')
    useDailyDocStore().today()
    await services.serviceRegistry.invoke(ServiceKey.DATABASE, DatabaseOperation.SET_ACTIVE_VAULT, { payload: { id } })
    await reloadData(id)
    if (activeId.value === id) useSyncStatusStore().set(syncStatus(id) ?? SyncStatusCode.OFFLINE)
  }

  function leave(): void {
    useSyncStatusStore().clear(false)
    leaveVault()
    activeId.value = null
  }

  async function close(): Promise<void> {
    leave()
    // Open dialogs were about the vault that is gone.
    await services.modalStack.hideAll()
    await services.router.push('/auth/login')
  }

  /**
   * Sends what was typed and ticked, and the layout of the tabs, to the database of the vault that is left. Only then
   * is the window cleared.
   */
  function leaveVault(): void {
    latestReload++
    isLate.value = false
    const isStillThere = Boolean(vaults.get(activeId.value ?? ''))
    if (isStillThere) {
      useTasksStore().flushStatus()
      useTabsStore().flushLayout()
      void useDocumentStore().flush()
    }
    clearStoreVaultData()
  }

  function clearStoreVaultData(): void {
    useTabsStore().closeAll()
    const modules = [
      useVaultConfigStore(),
      useTasksStore(),
      useLabelStore(),
      useIntegrationStore(),
      useIntegrationDataStore(),
      useEventStore(),
      useFolderStore(),
      useDocumentStore(),
      useImageStore(),
      useViewStore(),
      useLocalConflictsStore(),
    ]
    for (const module of modules) module.clear()
  }

  /**
   * Reads a vault in stages, each of which needs the records of the one before. If another vault is opened meanwhile,
   * the rest is not read. Pages are read when `recover` has stored what was typed last in them.
   */
  async function reloadData(id: string, recover?: (readable: Promise<unknown>) => Promise<void>): Promise<void> {
    if (!vaults.get(id)) return clearStoreVaultData()
    activeId.value = id
    const reload = ++latestReload
    const isOvertaken = () => reload !== latestReload
    const readable = untilReadable(id, isOvertaken)
    const recovering = recover?.(readable)
    if (!(await readable) || isOvertaken()) return

    useTasksStore().clear()
    useLabelStore().clear()
    await Promise.all([
      useAppSettingsStore().refresh(),
      useViewStore().refresh(),
      useIntegrationStore().refresh(),
      useVaultConfigStore().refresh(),
      recovering,
    ])
    if (isOvertaken()) return

    await Promise.all([
      useEventStore().refresh(),
      useFolderStore().refresh(),
      useDocumentStore().refresh(() => restoreLayout(isOvertaken)),
      useVaultSettingsStore().refresh(),
    ])
    if (isOvertaken()) return

    refreshInBackground()
    await services.tabs.closeTabsOfGone()
    await services.tabs.recalculateAllTabs()
    if (isOvertaken()) return
    offerFolderOnce(id)
    useDailyDocStore().emitCalendarDateChange()
    await useDocumentStore().openDay(useDailyDocStore().get)
  }

  /**
   * Answers true as soon as the vault can be read, and false if it is locked or left. Safari, for example, holds up a
   * database until the page that was left is gone, which can take minutes.
   */
  async function untilReadable(id: string, isOvertaken: () => boolean): Promise<boolean> {
    const late = setTimeout(() => (isLate.value ||= !isOvertaken()), USUAL_WAIT)
    try {
      while (!isOvertaken() && !(await isLocked(id))) {
        if (await canBeRead(id)) return true
        await new Promise(resolve => setTimeout(resolve, PAUSE_AFTER_FAILURE))
      }
      return false
    } finally {
      clearTimeout(late)
      if (!isOvertaken()) isLate.value = false
    }
  }

  async function canBeRead(id: string): Promise<boolean> {
    try {
      await services.workers.database.list(id, 'documents', undefined, { cursor: null, limit: 1 })
      return true
    } catch (cause) {
      reportFailedReload(cause)
      return false
    }
  }

  /** A vault that has come from the cloud says nothing of a folder. One that was made here, or has lost its folder, has null. */
  function offerFolderOnce(id: string): void {
    const vault = vaults.get(id)
    if (vault?.type === 'remote' && vault.filepath === undefined) services.events.emit('force-filepath', vault)
  }

  /** Fetches the pages of the open tabs before it shows these, so that none is empty at first. */
  async function restoreLayout(isOvertaken: () => boolean): Promise<void> {
    const config = useVaultConfigStore()
    const tabs = readSavedLayout(config.tabGroups).flatMap(group => group.tabs)
    await useDocumentStore().fetchEarly(
      tabs.flatMap(({ type, entityId }) => (type === TabType.DOCUMENT ? entityId : [])),
    )
    if (isOvertaken()) return
    useTabsStore().initialize(config.tabGroups)
    await nextTick()
    await giveWay()
  }

  /** Reads what a person can do without for the first moments. */
  function refreshInBackground(): void {
    for (const refresh of [
      useImageStore().refresh,
      useIntegrationDataStore().refresh,
      useLocalConflictsStore().refresh,
    ]) {
      refresh().catch((error: unknown) => console.error('A part of the vault could not be loaded', error))
    }
  }

  async function isLocked(id: string): Promise<boolean> {
    const { encryption } = services
    if (vaults.get(id)?.type !== 'remote') return false
    return encryption.isEncryptionEnabled() && !(await encryption.isEncryptionUnlocked())
  }

  return {
    isLate,
    whenListed: () => listed,
    initialize,
    activate,
    open,
    leave,
    routeWithoutVault,
    reloadData,
    clearStoreVaultData,
    storedActiveVault,
  }
}
