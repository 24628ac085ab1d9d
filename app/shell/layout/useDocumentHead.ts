import { watchEffect } from 'vue'
import { useServices } from '@/services'
import { useAppSettingsStore } from '@/store'
import { useAccentColor } from './useAccentColor'

/** Theme and accent colour on the document's root element; `layout` names the layout for the styles of the body. */
export function useDocumentHead(layout: string): void {
  const { config } = useServices()
  const settings = useAppSettingsStore()
  const { accentColor, accentColorTriplet } = useAccentColor()

  watchEffect(() => {
    const root = document.documentElement
    root.className = ['velnor-app', config.platform, `theme-${settings.theme.toLowerCase()}`].join(' ')
    root.style.setProperty('--accent-color', accentColor.value)
    root.style.setProperty('--accent-color-triplet', accentColorTriplet.value)
    document.body.className = [...new Set([layout, config.platform, config.os])].join(' ')
  })
}
