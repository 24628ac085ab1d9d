import type { AppServices } from '@/services'
import type { ImpactStrength } from '@/shared/NativeShell'

export type Haptics = Record<ImpactStrength, () => void>

/** Short vibrations of a phone in the hand; nothing elsewhere. */
export function createHaptics(services: AppServices): Haptics {
  const impact = (strength: ImpactStrength) => () => services.nativeShell?.impact(strength)
  return { light: impact('light'), medium: impact('medium'), heavy: impact('heavy') }
}
