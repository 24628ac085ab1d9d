import { isSameDay } from 'date-fns'
import type { Host } from '../Host'
import { openOutside } from '../outside/openOutside'
import type { ShellWindow } from '../shell/DesktopShell'
import { scopedLogger } from '../log/scopedLogger'

const log = scopedLogger('windows')

/** Opens the window with the whole application, or shows it when it is there. */
export async function createMainWindow(host: Host): Promise<void> {
  const { appWindows } = host
  if (appWindows.main) return appWindows.main.show()
  // Somebody may ask for it again while it opens, as by the tray.
  appWindows.opening ??= openWindow(host).finally(() => (appWindows.opening = null))
  await appWindows.opening
}

async function openWindow(host: Host): Promise<void> {
  const { appWindows, shell, windowState } = host
  const window = await shell.createWindow(windowState.windowOptions)
  appWindows.main = window
  windowState.follow(window)
  if (host.env === 'development') await window.openDevTools()

  for (const event of ['focus', 'blur', 'maximize', 'unmaximize'] as const) {
    window.on(event, () => window.send(event))
  }
  tellOfNewDays(window)
  window.on('outside', address => {
    openOutside(shell, address).catch((error: unknown) => log.error('Open an address', error))
  })
  window.on('closed', () => {
    appWindows.main = null
    // On a Mac an application stays when its last window goes, until it is told to quit.
    if (host.platform.isMac) void appWindows.quickNote?.close()
    else host.quit()
  })
}

/** A window that was hidden over night still shows yesterday. */
function tellOfNewDays(window: ShellWindow): void {
  let lastShown = new Date()
  window.on('show', () => {
    const now = new Date()
    if (!isSameDay(lastShown, now)) window.send('new-day')
    lastShown = now
  })
}
