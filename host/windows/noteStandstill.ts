import { stoodStillKey } from '@/shared/constants/standstill'
import type { SettingsStore } from '../Host'
import type { ShellWindow } from '../shell/DesktopShell'

const PAUSE = 5000
const LONGEST_ANSWER = 5000

/**
 * While the window does not answer, a setting says so. When somebody has to end it then, the next start finds that, and
 * does not draw the same page again unasked.
 */
export function noteStandstill(window: ShellWindow, store: SettingsStore): void {
  let isAsking = false

  async function ask(): Promise<void> {
    isAsking = true
    const note = setTimeout(() => store.set(stoodStillKey, true), LONGEST_ANSWER)
    try {
      await window.isFocused()
      if (store.get(stoodStillKey)) store.delete(stoodStillKey)
    } catch {
      // The page has gone without an answer, so the setting stays as it is.
    }
    clearTimeout(note)
    isAsking = false
  }

  // Only when the page has loaded: until then it reads what the last run has left in this setting.
  window.on('ready', () => {
    const asking = setInterval(() => void (isAsking || ask()), PAUSE).unref()
    window.on('closed', () => clearInterval(asking))
  })
}
