import { defineStore } from 'pinia'
import { ref } from 'vue'
import { useServices } from '@/services'
import { SyncStatusCode } from '@/shared/constants'
import { useMiscStore } from '../misc/useMiscStore'

export const SyncStatusText = {
  CONNECTING: 'Connecting...',
  OFFLINE: 'No connection. Working offline.',
  SYNCED: 'Connected. All changes synced.',
} as const
export type SyncStatusText = (typeof SyncStatusText)[keyof typeof SyncStatusText]

const SHORT_SYNC = 3000
const SHOWN_AFTERWARDS = 2000

/** The small indicator that tells whether the open vault is in touch with the cloud. */
export const useSyncStatusStore = defineStore('syncStatus', () => {
  const services = useServices()
  const status = ref<SyncStatusCode>(SyncStatusCode.OFFLINE)
  const lastStatusTimestamp = ref(Date.now())
  const visible = ref(false)
  const statusText = ref<SyncStatusText>(SyncStatusText.CONNECTING)
  const dismissed = ref(false)
  let timer: ReturnType<typeof setTimeout> | undefined

  function clear(isVisible = true): void {
    status.value = SyncStatusCode.OFFLINE
    visible.value = isVisible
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
      // A phone in the background has ended the connection itself.
      if (!useMiscStore().isOnBackground) show(SyncStatusText.OFFLINE)
    } else if (services.config.platform === 'mobile') {
      // That nothing has changed is no news.
      if (previous !== SyncStatusCode.ONLINE) show(SyncStatusText.SYNCED)
      hideSoon()
    } else {
      // The first sync after connecting is shown at once: it may be a long one.
      clear(false)
    }
  }

  function setDismissed(isDismissed: boolean): void {
    dismissed.value = isDismissed
  }

  function show(text: SyncStatusText): void {
    statusText.value = text
    visible.value = true
  }

  function hideSoon(): void {
    timer = setTimeout(() => {
      visible.value = false
      dismissed.value = false
    }, SHOWN_AFTERWARDS)
  }

  return { status, lastStatusTimestamp, visible, statusText, dismissed, clear, set, setDismissed }
})
