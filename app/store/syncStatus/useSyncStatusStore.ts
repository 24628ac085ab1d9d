import { defineStore } from 'pinia'
import { computed, ref, shallowReactive, watch } from 'vue'
import { hasUntrustedCertificate } from '@/bus/hasUntrustedCertificate'
import { useServices } from '@/services'
import { SyncStatusCode } from '@/shared/constants'
import { useUserStore } from '../account/useUserStore'
import { useMiscStore } from '../misc/useMiscStore'
import { useStorageStore } from '../storage/useStorageStore'
import { useKnownVaults } from '../vault/useKnownVaults'

export const SyncStatusText = {
  CONNECTING: 'Connecting...',
  OFFLINE: 'No connection. Working offline.',
  UNTRUSTED: 'The certificate of the server is not trusted. Working offline.',
  SYNCED: 'Connected. All changes synced.',
  REFUSED: 'Connected. Some changes could not be synced, and are kept on this device.',
  UNSAVED: 'Your changes cannot be saved on this device, and are not synced.',
  UNSAVED_HERE: 'Your changes cannot be saved on this device. The cloud has them.',
  LOCKED: 'Your cloud vaults are locked. What you write stays on this device until you enter your passphrase.',
  SIGNED_OUT: 'Signed out. Sign in to sync.',
  NO_BACKEND:
    'Not synced: the address of your cloud is not known. Close velnor, and start it once with VELNOR_BASE_URL.',
} as const
export type SyncStatusText = (typeof SyncStatusText)[keyof typeof SyncStatusText]

const SHORT_SYNC = 3000
const SHOWN_AFTERWARDS = 2000

/** The small indicator that tells whether the open vault is in touch with the cloud. */
export const useSyncStatusStore = defineStore('syncStatus', () => {
  const services = useServices()
  const status = ref<SyncStatusCode>(SyncStatusCode.OFFLINE)
  const lastStatusTimestamp = ref(Date.now())
  const isShown = ref(false)
  const lastText = ref<SyncStatusText>(SyncStatusText.CONNECTING)
  const dismissed = ref(false)
  let timer: ReturnType<typeof setTimeout> | undefined

  const known = useKnownVaults()
  /** Vaults with changes that the cloud, or something on the way to it, did not take. */
  const refusing = shallowReactive(new Set<string>())
  const connectedText = computed((): SyncStatusText =>
    refusing.has(known.active?.id ?? '') ? SyncStatusText.REFUSED : SyncStatusText.SYNCED,
  )
  const isUntrusted = ref(false)
  watch(
    () => useMiscStore().isOnline,
    async isOnline => {
      isUntrusted.value = !isOnline && (await hasUntrustedCertificate(services.serviceRegistry, services.config))
    },
  )
  /** What keeps the open vault from the cloud at the moment, whatever came of its last sync. */
  const obstacle = computed((): SyncStatusText | null => {
    if (known.active?.type !== 'remote') return null
    if (services.encryption.isLocked) return SyncStatusText.LOCKED
    if (!services.config.baseUrl) return SyncStatusText.NO_BACKEND
    if (!useUserStore().credentials?.accessToken) return SyncStatusText.SIGNED_OUT
    const storage = useStorageStore()
    if (storage.trouble) return storage.areSent ? SyncStatusText.UNSAVED_HERE : SyncStatusText.UNSAVED
    if (useMiscStore().isOnline) return null
    return isUntrusted.value ? SyncStatusText.UNTRUSTED : SyncStatusText.OFFLINE
  })
  /** A vault of this device has nothing to do with the cloud, and a locked one has a notice of its own. */
  const visible = computed((): boolean => {
    if (known.active?.type === 'local' || services.encryption.isLocked) return false
    return isShown.value || obstacle.value !== null
  })
  const statusText = computed((): SyncStatusText => obstacle.value ?? lastText.value)

  function clear(isVisible = true): void {
    status.value = SyncStatusCode.OFFLINE
    isShown.value = isVisible
    dismissed.value = false
    clearTimeout(timer)
  }

  function set(code: SyncStatusCode): void {
    const previous = status.value
    status.value = code
    lastStatusTimestamp.value = Date.now()
    clearTimeout(timer)

    // Short syncs while connected would make the indicator flicker.
    if (previous === SyncStatusCode.ONLINE && code === SyncStatusCode.SYNCING) {
      timer = setTimeout(() => show(SyncStatusText.CONNECTING), SHORT_SYNC)
    } else if (previous === SyncStatusCode.SYNCING && code === SyncStatusCode.ONLINE) {
      hideSoon()
    } else if (code === SyncStatusCode.CONNECTING || code === SyncStatusCode.SYNCING) {
      show(SyncStatusText.CONNECTING)
    } else if (code !== SyncStatusCode.ONLINE) {
      // A phone ends the connection itself when the application goes to the background.
      if (!useMiscStore().isOnBackground) show(SyncStatusText.OFFLINE)
    } else if (services.config.platform === 'mobile') {
      // Only said when the vault was not in touch before: a sync that changed nothing is not worth a message.
      if (previous !== SyncStatusCode.ONLINE) show(connectedText.value)
      hideSoon()
    } else {
      // Also resets `status`, so that the next sync is shown at once like any first one: it may take long.
      clear(false)
    }
  }

  function setRefused({ vaultId, hasRefused }: { vaultId: string; hasRefused: boolean }): void {
    if (hasRefused) refusing.add(vaultId)
    else refusing.delete(vaultId)
  }

  // Whoever has closed one message has not seen the next.
  watch(obstacle, () => setDismissed(false))

  function setDismissed(isDismissed: boolean): void {
    dismissed.value = isDismissed
  }

  function show(text: SyncStatusText): void {
    lastText.value = text
    isShown.value = true
  }

  function hideSoon(): void {
    timer = setTimeout(() => {
      isShown.value = false
      dismissed.value = false
    }, SHOWN_AFTERWARDS)
  }

  return {
    ...{ status, lastStatusTimestamp, obstacle, visible, statusText, connectedText, dismissed },
    ...{ clear, set, setDismissed, setRefused },
  }
})
