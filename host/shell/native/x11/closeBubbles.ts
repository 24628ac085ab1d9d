import x11, { type XEvent } from 'x11'
import type { XDisplay } from './XDisplay'

const { PropertyChange, SubstructureNotify } = x11.eventMask

/**
 * The browser has small windows of its own for what concerns its sites. On a full disk one takes the keys and offers to
 * delete stored data, velnor's included. They are closed before anybody sees them. `display` has to be a connection for
 * this alone.
 */
export function closeBubbles(display: XDisplay, browser: number): void {
  const { client, root } = display

  async function look(window: number): Promise<void> {
    const [role, process] = await Promise.all([
      display.property(window, 'WM_WINDOW_ROLE'),
      display.number(window, '_NET_WM_PID'),
    ])
    if (process !== browser || role.toString() !== 'bubble') return
    client.ChangeWindowAttributes(window, { eventMask: 0, overrideRedirect: 1 })
    const [protocols, close] = await Promise.all([display.atom('WM_PROTOCOLS'), display.atom('WM_DELETE_WINDOW')])
    client.SendClientMessage(window, window, protocols, 32, [close, 0], 0)
  }

  client.on('event', ({ name, wid, overrideRedirect }: XEvent) => {
    const isNew = name === 'CreateNotify' && !overrideRedirect
    if (isNew) client.ChangeWindowAttributes(wid, { eventMask: PropertyChange })
    if (name === 'MapNotify') client.ChangeWindowAttributes(wid, { eventMask: 0 })
    // A window can have gone again.
    if (isNew || name === 'PropertyNotify') look(wid).catch(() => {})
  })
  client.ChangeWindowAttributes(root, { eventMask: SubstructureNotify })
}
