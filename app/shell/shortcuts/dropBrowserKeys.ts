import type { RuntimeConfig } from '@/shared/config'

/** Keys of the browser that copy, paste, select, undo and zoom. These stay. */
const helpful = /^[acvxyz0+=_-]$/i
/** Help, find, reload, caret browsing, tools. */
const functionKeys = ['F1', 'F3', 'F5', 'F7', 'F12']
/** On a Mac, these hide, minimise and quit an application. */
const ofMac = /^[hmq`]$/i

/**
 * The window is drawn by a browser, whose own keys would print it, reload it, or lead to a history and a source of which
 * nobody knows here. What velnor does not use does nothing. In somebody's real browser its keys are left alone.
 */
export function dropBrowserKeys({ platform, env, os }: Pick<RuntimeConfig, 'platform' | 'env' | 'os'>): void {
  if (platform !== 'desktop' || env === 'development') return
  window.addEventListener('keydown', event => {
    if (!event.isComposing && isOfBrowser(event, os === 'mac')) event.preventDefault()
  })
}

function isOfBrowser(event: KeyboardEvent, isMac: boolean): boolean {
  const { key, altKey, ctrlKey, metaKey, shiftKey } = event
  if (functionKeys.includes(key)) return true
  if (key === 'Escape') return shiftKey
  // With Alt many keyboards write characters, even where the browser reports Ctrl and Alt.
  if (altKey) return !isMac && !ctrlKey && /^(?:ArrowLeft|ArrowRight|Home)$/.test(key)
  if (!(isMac ? metaKey && !ctrlKey : ctrlKey)) return false
  return (key.length === 1 && !helpful.test(key) && !(isMac && ofMac.test(key))) || (shiftKey && key === 'Delete')
}
