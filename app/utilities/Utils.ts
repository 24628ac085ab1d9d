import type { AppServices } from '@/services'
import { hasHostBridge } from '@/shared/platform'
import ErrorNotification from '@/ui/notifications/ErrorNotification.vue'
import MiscNotification from '@/ui/notifications/MiscNotification.vue'
import { createTooltip, getRefText } from '@/ui/tooltip/tooltipMarkup'
import { AssistantUtils } from './AssistantUtils'
import { copyToClipboard, type CopyOptions } from './copyToClipboard'
import { createCalendarRefresh } from './createCalendarRefresh'
import { createHaptics } from './createHaptics'
import { FileSystemUtils } from './FileSystemUtils'
import { MobileUtils } from './MobileUtils'
import { NavigationUtils } from './NavigationUtils'
import { OnboardingUtils } from './OnboardingUtils'
import { SidebarUtils } from './SidebarUtils'

declare module '@/services' {
  interface AppServices {
    utils: Utils
  }
}

type SharedUtils = ReturnType<typeof createSharedUtils>

/**
 * Small services that many screens share. A feature hangs its own on the same object by adding it to this
 * interface, beside its class, and to the members given to `createUtils`:
 *
 *     declare module '@/utilities/Utils' {
 *       interface Utils {
 *         page: PageOperations
 *       }
 *     }
 */
export interface Utils extends SharedUtils {}

export function createUtils(services: AppServices, members: Omit<Utils, keyof SharedUtils>): Utils {
  return Object.assign(createSharedUtils(services), members)
}

function createSharedUtils(services: AppServices) {
  const { config } = services

  function showMiscNotification(text: string, bind: Record<string, unknown> = {}): void {
    services.notification.show({ component: MiscNotification, bind: { ...bind, displayText: text } })
  }
  function showErrorNotification(text: string, bind: Record<string, unknown> = {}): void {
    services.notification.show({ component: ErrorNotification, bind: { ...bind, displayText: text } })
  }

  return {
    fileSystem: new FileSystemUtils(config, showErrorNotification),
    navigation: new NavigationUtils(services),
    sidebar: new SidebarUtils(services),
    assistant: new AssistantUtils(services),
    onboarding: new OnboardingUtils(),
    haptics: createHaptics(services),
    mobile: new MobileUtils(services),
    tooltip: { createTooltip, getRefText },
    hasHostBridge: hasHostBridge(),
    isWindows: config.os === 'windows',
    isLinux: config.os === 'linux',
    isMac: config.os === 'mac',
    isMobile: config.platform === 'mobile',
    refreshCalendarData: createCalendarRefresh(services),
    showMiscNotification,
    showErrorNotification,
    /** False when the browser refused. */
    copyToClipboard(text: string, message = 'Copied to clipboard', options?: CopyOptions): boolean {
      const isCopied = copyToClipboard(text, options)
      if (isCopied) showMiscNotification(message)
      return isCopied
    },
  }
}
