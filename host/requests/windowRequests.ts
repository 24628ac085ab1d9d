import type { Host } from '../Host'

/** The buttons that the page draws for its window, and what it asks about it. */
export function registerWindowRequests(host: Host): void {
  const { requests, appWindows, platform } = host

  requests.register('window:minimize', () => appWindows.main?.minimize())

  requests.register('window:maximize', async () => {
    const window = appWindows.main
    if (!window) return
    if (platform.isMac) return window.setFullScreen(!(await window.isFullScreen()))
    return (await window.isMaximized()) ? window.unmaximize() : window.maximize()
  })

  requests.register('window:close', async () => {
    const window = appWindows.main
    if (!window) return
    if (await window.isFullScreen()) await window.setFullScreen(false)
    if (platform.isMac || host.hasTray) return window.hide()
    return window.close()
  })

  requests.register('window:focusState', async () => (await appWindows.main?.isFocused()) ?? false)
  requests.register('window:isMaximized', async () => (await appWindows.main?.isMaximized()) ?? false)
  requests.register('window:openDevTools', () => appWindows.main?.openDevTools())
}
