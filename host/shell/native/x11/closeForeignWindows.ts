import { followNewWindows } from './followNewWindows'
import type { XDisplay } from './XDisplay'

/**
 * The browser has windows of its own: one for the web, which Ctrl+N opens where no page takes that for itself, its
 * settings, and small ones for what concerns its sites. On a full disk one of them takes the keys and offers to delete
 * stored data, velnor's included. They are closed before anybody sees them, and never get the focus. `mayOpen` tells
 * whether there may be windows for the web. `display` has to be a connection for this alone.
 */
export function closeForeignWindows(display: XDisplay, browser: number, mayOpen: () => boolean): void {
  const { client } = display

  followNewWindows(display, async window => {
    const [property, process] = await Promise.all([
      display.property(window, 'WM_WINDOW_ROLE'),
      display.number(window, '_NET_WM_PID'),
    ])
    const role = property.toString()
    const isForeign = role === 'bubble' || (role === 'browser' && !mayOpen())
    if (process !== browser || !isForeign) return
    client.ChangeWindowAttributes(window, { eventMask: 0, overrideRedirect: 1 })
    const [protocols, close] = await Promise.all([display.atom('WM_PROTOCOLS'), display.atom('WM_DELETE_WINDOW')])
    client.SendClientMessage(window, window, protocols, 32, [close, 0], 0)
  })
}
