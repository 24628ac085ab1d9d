import { compareVersions, validateStrict } from 'compare-versions'
import type { AppServices } from '@/services'
import { useAutoUpdaterStore } from '@/store'
import type { HostBridge } from '../../../bridge/HostBridge'

type CheckResult = Awaited<ReturnType<HostBridge['checkForUpdates']>>

const UP_TO_DATE = 'Update not available. You are on the latest version.'
const WITHOUT_UPDATES = {
  checkout: 'Updates come to packed releases only. This velnor runs from a checkout.',
  'no feed': 'This release was packed without a source of updates.',
  'read-only': 'There is a newer version. Whoever installed velnor on this computer has to update it.',
}

/** The host looks for updates by itself; this is for users who ask. */
export class AutoUpdaterService {
  private isAwaited = false

  constructor(private readonly context: AppServices) {}

  private get currentVersion(): string {
    return this.context.config.version
  }

  async checkForUpdates(): Promise<void> {
    if (!window.hostBridge) return console.warn('Cannot check for updates on non-desktop platforms')
    this.showMessage('Checking for updates')
    try {
      this.report(await this._checkForUpdates())
    } catch (error) {
      console.error('The check for updates failed', error)
      this.showMessage('Error checking for updates. Try again later.')
    }
  }

  async _checkForUpdates(): Promise<CheckResult> {
    if (window.hostBridge) return window.hostBridge.checkForUpdates()
    console.warn('Cannot check for updates on non-desktop platforms')
    return null
  }

  updateAndRestart(): void {
    if (window.hostBridge) window.hostBridge.updateAndRestart()
    else console.warn('Cannot updateAndRestart on non-desktop platforms')
  }

  openAppStore(): void {
    const { platform, appStoreUrl } = this.context.config
    if (platform !== 'mobile') return console.warn('Cannot openAppStore on non-mobile platforms')
    if (appStoreUrl) window.open(appStoreUrl, '_system')
    else console.warn('Unknown os when opening app store')
  }

  private report(result: CheckResult): void {
    if (!result) throw new Error('The host did not answer the check for updates')
    if (result.withoutUpdates) return this.showMessage(WITHOUT_UPDATES[result.withoutUpdates])
    const offered = result.updateInfo?.version ?? ''
    const isNewer = validateStrict(offered) && compareVersions(offered, this.currentVersion) > 0
    if (!isNewer) return this.showMessage(UP_TO_DATE)
    if (!result.downloadPromise) return this.offerRestart()
    useAutoUpdaterStore().mutations.updateProgress(1)
    this.isAwaited = true
    this.showMessage('A new version is being downloaded.')
  }

  /** Whoever has asked for the update hears when it is there. */
  onDownloaded(): void {
    if (this.isAwaited) this.offerRestart()
    this.isAwaited = false
  }

  /**
   * The host says this after every download, also after one that has failed. If the update had come, nobody would be
   * waiting any more.
   */
  onDownloadEnd(): void {
    if (this.isAwaited) this.showMessage('The new version could not be downloaded. Try again later.')
    this.isAwaited = false
  }

  private offerRestart(): void {
    this.context.notification.show({ component: () => import('./UpdateNotification.vue') })
  }

  private showMessage(displayText: string): void {
    const component = () => import('@/ui/notifications/MiscNotification.vue')
    this.context.notification.show({ component, bind: { displayText } })
  }
}
