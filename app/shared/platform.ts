import type { Platform } from './config'

const emulatedDevices = ['iPad Simulator', 'iPhone Simulator', 'iPod Simulator', 'iPad', 'iPhone', 'iPod']

/** An iPad calls itself a Mac; its touch events give it away. */
export function isIOS(): boolean {
  const { navigator, document } = globalThis as {
    navigator?: { platform?: string; userAgent?: string }
    document?: object
  }
  if (emulatedDevices.includes(navigator?.platform ?? '')) return true
  return Boolean(navigator?.userAgent?.includes('Mac') && document && 'ontouchend' in document)
}

/** Whether the desktop application is around this window. Workers have no bridge of their own. */
export function hasHostBridge(): boolean {
  return Boolean((globalThis as { hostBridge?: unknown }).hostBridge)
}

type BuildMeta = ImportMeta & { env?: { VLN_PLATFORM?: Platform } }

export function isMobileBuild(): boolean {
  // The build replaces this very expression.
  return (import.meta as BuildMeta).env?.VLN_PLATFORM === 'mobile'
}

/** What stands under "desktop", such as a component, or else the default. */
export function desktopOrDefault<Value>(values: Partial<Record<Platform, Value>> & { default: Value }): Value {
  return 'desktop' in values ? (values.desktop as Value) : values.default
}
