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
  let isSeen = true
  let note: NodeJS.Timeout | undefined

  function hearAnswer(): void {
    clearTimeout(note)
    if (store.get(stoodStillKey)) store.delete(stoodStillKey)
  }

  async function ask(): Promise<void> {
    if (isAsking || !isSeen) return
    isAsking = true
    note = setTimeout(() => store.set(stoodStillKey, true), LONGEST_ANSWER)
    // A page that has gone without an answer leaves the setting as it is.
    await window.isFocused().then(hearAnswer, () => clearTimeout(note))
    isAsking = false
  }

  // Only when the page has loaded: until then it reads what the last run has left in this setting.
  window.on('ready', () => {
    const asking = setInterval(() => void ask(), PAUSE).unref()
    window.on('closed', () => clearInterval(asking))
    // On a slow machine a page can take long to go after its last word.
    window.on('hide', () => {
      isSeen = false
      hearAnswer()
    })
    window.on('show', () => (isSeen = true))
  })
}
