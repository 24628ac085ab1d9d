import type { AppServices } from '@/services'
import { DatabaseOperation } from '@/shared/constants'
import { useAppSettingsStore } from '../appSettings/useAppSettingsStore'
import { useMiscStore } from '../misc/useMiscStore'
import { storeAgain } from '../storage/storeAgain'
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
