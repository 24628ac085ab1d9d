import type { RuntimeConfig } from '@/shared/config'

export interface Haptics {
  light(): void
  medium(): void
  heavy(): void
}

/** Short vibrations of a phone in the hand; nothing elsewhere. */
export function createHaptics({ platform }: RuntimeConfig): Haptics {
  const impact = (milliseconds: number) => () => {
    if (platform === 'mobile') navigator.vibrate?.(milliseconds)
  }
  return { light: impact(10), medium: impact(20), heavy: impact(35) }
}
