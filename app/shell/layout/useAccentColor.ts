import { computed } from 'vue'
import { useAppSettingsStore } from '@/store'

/** The colour that the user chose, as the theme in force shows it. */
export function useAccentColor() {
  const settings = useAppSettingsStore()
  return {
    accentColor: computed(() => settings.accentColor.COLOR),
    accentColorTriplet: computed(() => settings.accentColor.TRIPLET),
  }
}
