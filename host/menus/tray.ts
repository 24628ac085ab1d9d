import type { Host } from '../Host'
import { isSwitchedOn } from '../settings/isSwitchedOn'
import type { Tray } from '../shell/DesktopShell'
import { menuActions } from './menuActions'

const TRAY = 'platformOptions.windowsTray'
const separator = null

export function installTray(host: Host): void {
  host.requests.register('application:setTray', isOn => (isOn ? registerTray(host) : destroyTray(host)))
  if (isSwitchedOn(host.store, TRAY)) registerTray(host)
}

function registerTray(host: Host): void {
  if (host.hasTray || host.platform.isLinux) return
  host.hasTray = host.shell.setTray(host.platform.isMac ? macosTray(host) : windowsTray(host))
}

function destroyTray(host: Host): void {
  host.hasTray = host.shell.setTray(null)
}

function windowsTray(host: Host): Tray {
  const { open, quickCapture, newPage, settings, quit } = menuActions(host)
  const entries = [
    { label: 'Open velnor', click: open },
    { label: 'Quick Capture', click: quickCapture },
    { label: 'New Page', click: newPage },
    { label: 'Settings', click: () => settings() },
    { label: 'Quit velnor', click: quit },
  ]
  return { tooltip: 'velnor', onClick: open, menu: entries.flatMap(entry => [separator, entry]).slice(1) }
}

function macosTray(host: Host): Tray {
  const { quickCapture, settings, quit } = menuActions(host)

  function hideFromTray(): void {
    destroyTray(host)
    host.store.set(TRAY, false)
    host.appWindows.main?.send('tray-hidden')
  }

  return {
    tooltip: 'velnor',
    onClick: quickCapture,
    menu: [
      { label: 'Quick Capture', click: quickCapture },
      separator,
      { label: 'Settings', click: () => settings('preferences') },
      { label: 'Quit velnor', click: quit },
      separator,
      { label: 'Hide from tray', click: hideFromTray },
    ],
  }
}
