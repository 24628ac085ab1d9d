import type { AppServices } from '@/services'
import { DatabaseOperation } from '@/shared/constants'
import { useAppSettingsStore } from '../appSettings/useAppSettingsStore'
import { useDocumentStore } from '../document/useDocumentStore'
import { useTabsStore } from '../tabs/useTabsStore'
import { useTasksStore } from '../tasks/useTasksStore'
import { useKnownVaults } from '../vault/useKnownVaults'
import { useVaultConfigStore } from '../vaultConfig/useVaultConfigStore'
import { connectIntegration } from './connectIntegration'

/** What cannot be written in this time when the window goes is written at the next start. */
const LONGEST_WRITE = 2000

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

/** The database looks for itself whether the network is really gone. */
export function registerNetworkHandlers({ workers }: AppServices): void {
  const tell = (event: string) => () => workers.database.emit(DatabaseOperation.EMIT, { event })
  window.addEventListener('online', tell('network:online'))
  window.addEventListener('offline', tell('network:offline'))
}

export function saveEverything(): void {
  useTasksStore().flushStatus()
  void useDocumentStore().flush()
  useTabsStore().flushLayout()
}

/** Nothing that was typed or ticked waits for its moment when the window goes. */
export function registerLeaving(services: AppServices): void {
  const areFilesWritten = createFilesCheck(services)
  window.addEventListener('pagehide', saveEverything)
  // The window then stays until it no longer objects.
  window.addEventListener('beforeunload', event => {
    saveEverything()
    // A browser would ask the person, which the tabs are not worth.
    const savesTabs = window.hostBridge && !useVaultConfigStore().isSaved()
    const isSaved = !savesTabs && useDocumentStore().isSaved()
    if (!isSaved || (window.hostBridge && !areFilesWritten())) event.preventDefault()
  })
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) saveEverything()
  })
}

/** Whoever opens a page's file in another program right after the end finds all of it there. */
function createFilesCheck({ workers }: AppServices): () => boolean {
  let state: 'unasked' | 'writing' | 'written' = 'unasked'
  return () => {
    const isDone = state === 'written'
    const vaultId = useKnownVaults().activeVaultId
    if (isDone || !vaultId) state = 'unasked'
    else if (state === 'unasked') {
      state = 'writing'
      const request = { vaultId, payload: { vaultId }, callerContext: 'store/root finish files' }
      const written = workers.database.invoke(DatabaseOperation.FINISH_FILES, request)
      const waited = new Promise(resolve => setTimeout(resolve, LONGEST_WRITE))
      void Promise.race([written, waited])
        .catch((error: unknown) => console.error('The last files are not written yet', error))
        .finally(() => (state = 'written'))
    }
    return isDone || !vaultId
  }
}

/** In a browser, a tracker's sign-in ends in a window of its own that reports here. */
export function registerWebHandlers(services: AppServices): void {
  const { baseUrl, feBaseUrl } = services.config
  const ownOrigins = [baseUrl, feBaseUrl]
    .filter(address => URL.canParse(address))
    .map(address => new URL(address).origin)
  window.addEventListener('message', ({ data, origin, source }: MessageEvent<unknown>) => {
    if (typeof data !== 'string' || !ownOrigins.includes(origin)) return
    const [kind, authString = ''] = data.split(':')
    if (kind !== 'integration-add') return
    void connectIntegration(services, authString)
    ;(source as Window | null)?.close()
  })
}
