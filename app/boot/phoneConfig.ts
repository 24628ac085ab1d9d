import type { RuntimeConfig } from '@/shared/config'

/** One build serves all: phones, and the native application on any device, get the phone's screens. */
export function phoneConfig(): Partial<RuntimeConfig> {
  const { Capacitor } = window as { Capacitor?: { getPlatform(): string } }
  const native = Capacitor?.getPlatform()
  if (native === 'ios' || native === 'android') return { platform: 'mobile', os: native, isNativeApp: true }

  if (/iPhone|iPod/.test(navigator.userAgent)) return { platform: 'mobile', os: 'ios' }
  return /Android.*Mobile/.test(navigator.userAgent) ? { platform: 'mobile', os: 'android' } : {}
}
