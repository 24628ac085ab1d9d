import type { Platform, RuntimeConfig } from './config'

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

/** Large tablets with Android call themselves desktops with Linux; their screens give them away. */
export function isAndroid(): boolean {
  const { navigator, matchMedia } = globalThis as {
    navigator?: { userAgent?: string }
    matchMedia?: (query: string) => { matches: boolean }
  }
  const userAgent = navigator?.userAgent ?? ''
  return /Android/.test(userAgent) || (/Linux/.test(userAgent) && matchMedia?.('(pointer: coarse)').matches === true)
}

/** Whether the desktop application is around this window. Workers have no bridge of their own. */
export function hasHostBridge(): boolean {
  return Boolean((globalThis as { hostBridge?: unknown }).hostBridge)
}

/** The web application, also with the phone's screens: there can be several tabs, and no system around them. */
export function runsInBrowser({ platform, isNativeApp }: RuntimeConfig): boolean {
  return platform === 'web' || (platform === 'mobile' && !isNativeApp)
}

/** What stands under "desktop", such as a component, or else the default. */
export function desktopOrDefault<Value>(values: Partial<Record<Platform, Value>> & { default: Value }): Value {
  return 'desktop' in values ? (values.desktop as Value) : values.default
}
