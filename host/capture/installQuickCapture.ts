import { memoize } from 'lodash-es'
import type { Host, PlatformFlags } from '../Host'
import type { ShellWindow } from '../shell/DesktopShell'
import { QuickCapture } from './QuickCapture'

/** Milliseconds, in which the main window has the machine to itself. */
const CREATION_DELAY = 3000

export const quickCaptureOf = memoize((host: Host) => new QuickCapture(host))

export function registerQuickCaptureHandlers(host: Host): void {
  const { requests, appWindows } = host
  const capture = quickCaptureOf(host)

  /** Hands a capture to the main window. Answers when that has stored it, however often it reloads meanwhile. */
  async function relay(deliver: (main: ShellWindow) => Promise<void>): Promise<void> {
    try {
      if (!appWindows.main) throw new Error('There is no window to store a capture')
      await deliver(appWindows.main)
    } catch (error) {
      void capture.comeBack()
      throw error
    }
  }

  requests.register('quickCapture:appendToDailyDoc', text => relay(main => main.deliver('quick-capture', text)))
  requests.register('quickCapture:addPage', page => relay(main => main.deliver('quick-capture-page', page)))
  requests.register('quickCapture:close', source => capture.close(source))
  requests.register('quickCapture:resize', height => capture.resize(height))
  requests.register('quickCapture:trackEvent', ({ eventType, properties }) =>
    appWindows.main?.send('track-event', eventType, properties),
  )
  requests.register('vault:broadcastChange', ({ vaultId }) => appWindows.quickNote?.send('vault-change', vaultId))
}

export function createSubWindows(host: Host): void {
  host.appWindows.main?.on('ready', () => {
    setTimeout(() => void quickCaptureOf(host).createQuickNoteWindow(), CREATION_DELAY).unref()
  })
}

export function registerQuickCaptureShortcut(host: Host): void {
  host.requests.register('application:setQCShortcut', ({ next }) =>
    quickCaptureOf(host).bindKeys(keysOf(next, host.platform)),
  )
}

/** Off the Mac "meta" stands for Ctrl, as in the window's own keybinds, and "super" for the key of that name. */
function keysOf(keybind: string, { isMac }: PlatformFlags): string[] {
  const keys = keybind.split('+').filter(Boolean)
  const meta = isMac || keys.includes('ctrl') ? 'meta' : 'ctrl'
  return keys.map(key => (key === 'meta' ? meta : key === 'super' ? 'meta' : key))
}
