import type { AppServices } from '@/services'
import { DatabaseOperation } from '@/shared/constants'
import { useAppSettingsStore } from '../appSettings/useAppSettingsStore'
import { useDocumentStore } from '../document/useDocumentStore'
import { useImageStore } from '../image/useImageStore'
import { useMiscStore } from '../misc/useMiscStore'
import { storeAgain } from '../storage/storeAgain'
import { useStorageStore } from '../storage/useStorageStore'
import { useTabsStore } from '../tabs/useTabsStore'
import { useTasksStore } from '../tasks/useTasksStore'
import { useVaultConfigStore } from '../vaultConfig/useVaultConfigStore'
import { connectIntegration } from './connectIntegration'

/** Follows the colours that the system prefers. */
export function registerThemeHandler(): void {
  const darkScheme = window.matchMedia?.('(prefers-color-scheme: dark)')
  if (!darkScheme) return
  const follow = () => useAppSettingsStore().updatePrefersColorScheme(darkScheme.matches ? 'DARK' : 'LIGHT')
  follow()
  darkScheme.addEventListener('change', follow)
}

export function registerActivityTracking({ tracking }: AppServices): void {
  document.addEventListener('visibilitychange', () => tracking.activityPing(document.hidden ? 'blur' : 'focus'))
}

/** Only passes on what the browser says: the database worker checks whether the network is really gone. */
export function registerNetworkHandlers({ workers }: AppServices): void {
  // This flag is kept on the device, and may still say that the last run ended offline.
  useMiscStore().setOnline(true)
  const tell = (event: string) => () => workers.database.emit(DatabaseOperation.EMIT, { event })
  window.addEventListener('online', tell('network:online'))
  window.addEventListener('offline', tell('network:offline'))
}

export function saveEverything(): void {
  useTasksStore().flushStatus()
  void useDocumentStore().flush()
  useTabsStore().flushLayout()
}

/**
 * Saves at once what was typed, ticked or moved and is still waiting for its moment, when the window is closed or
 * hidden.
 */
export function registerLeaving(): void {
  window.addEventListener('pagehide', saveEverything)
  // The window stays open as long as this objects. On the desktop the host tries again to close it until everything is
  // saved.
  window.addEventListener('beforeunload', event => {
    saveEverything()
    // These two count only on the desktop. A browser would ask the person whether to leave, which the layout of tabs is
    // not worth, and it has no files.
    const isWritten = useVaultConfigStore().isSaved() && useDocumentStore().areFilesWritten()
    // When a newer version of the application has taken over the databases, nothing can be saved from here any more.
    // What was typed is kept for the next start.
    const isOutdated = useStorageStore().trouble === 'outdated'
    const isSaved = isOutdated || (useDocumentStore().isSaved() && useImageStore().isSaved())
    if (!isSaved || (window.hostBridge && !isWritten)) event.preventDefault()
  })
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) saveEverything()
  })
}

/** In a browser, a tracker's sign-in ends in a window of its own that reports here. */
export function registerWebHandlers(services: AppServices): void {
  const { baseUrl, feBaseUrl } = services.config
  const ownOrigins = [baseUrl, feBaseUrl]
    .filter(address => URL.canParse(address))
    .map(address => new URL(address).origin)
  services.events.on('storage-emptied', () => void storeAgain(services))
  window.addEventListener('message', ({ data, origin, source }: MessageEvent<unknown>) => {
    if (typeof data !== 'string' || !ownOrigins.includes(origin)) return
    const [kind, authString = ''] = data.split(':')
    if (kind !== 'integration-add') return
    void connectIntegration(services, authString)
    ;(source as Window | null)?.close()
  })
}
