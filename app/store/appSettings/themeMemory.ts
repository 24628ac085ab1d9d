import type { ColorScheme } from './appSettings'

const KEY = 'theme'

/** The page that shows while the application loads reads the theme from here. */
export function rememberTheme(theme: ColorScheme): void {
  window.hostBridge?.store.set(KEY, theme)
  localStorage.setItem(KEY, theme)
}

export function rememberedTheme(): ColorScheme {
  const remembered = window.hostBridge?.store.get(KEY) || localStorage.getItem(KEY)
  return remembered === 'LIGHT' ? 'LIGHT' : 'DARK'
}

export function systemColorScheme(): ColorScheme {
  return window.matchMedia?.('(prefers-color-scheme: dark)').matches === false ? 'LIGHT' : 'DARK'
}
