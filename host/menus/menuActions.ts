import { quickCaptureOf } from '../capture/installQuickCapture'
import type { Host } from '../Host'
import { scopedLogger } from '../log/scopedLogger'
import type { ShellWindow } from '../shell/DesktopShell'
import { createMainWindow } from '../windows/createMainWindow'

const log = scopedLogger('menus')

/** Brings the main window to the front, also when it has to be opened for that. */
export function inMainWindow(host: Host, act?: (main: ShellWindow) => void): void {
  createMainWindow(host)
    .then(() => host.appWindows.main && act?.(host.appWindows.main))
    .catch((error: unknown) => log.error('Show the main window', error))
}

export function menuActions(host: Host) {
  return {
    open: () => inMainWindow(host),
    newPage: () => inMainWindow(host, main => main.send('new-document')),
    settings: (tab?: string) =>
      inMainWindow(host, main => (tab ? main.send('open-preferences', tab) : main.send('open-preferences'))),
    quickCapture: () => void quickCaptureOf(host).showQuickCapture('Tray'),
    quit: () => host.quit(),
  }
}
