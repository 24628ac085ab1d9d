import type { Host } from '../Host'
import { AutoUpdater } from './AutoUpdater'

const CHECK_INTERVAL = 300_000

/** Only a packed release that knows its feed updates itself. */
export function setupAutoUpdater(host: Host): void {
  const { requests, appWindows, release } = host
  requests.register('application:updateAndRestart', () => host.quit('restart'))

  const { feed, publicKey } = release ?? {}
  if (!release || !feed || !publicKey) {
    return requests.register(
      'application:checkForUpdates',
      () => ({ withoutUpdates: release ? 'no feed' : 'checkout' }) as const,
    )
  }

  const updater = new AutoUpdater({ ...release, feed, publicKey }, (event, ...data) =>
    appWindows.main?.send(event, ...data),
  )
  // A check that fails has told the window so itself.
  const check = () => void updater.checkForUpdate().catch(() => {})
  requests.register('application:checkForUpdates', () => updater.checkForUpdate())
  appWindows.main?.on('ready', check)
  setInterval(check, CHECK_INTERVAL).unref()
  host.beforeQuit(() => updater.install())
}
