import x11, { type XEvent } from 'x11'
import type { XDisplay } from './XDisplay'

const { PropertyChange, SubstructureNotify } = x11.eventMask
/** Larger than any screen; the window cuts it off. */
const SIZE = 0x7fff

/**
 * The browser fills a new window with colours of its own, some of them white, until its page is painted. A plain area
 * lies over all that until the answer is called. The display is for this alone.
 */
export function coverWindow(display: XDisplay, browser: number, color: number): () => void {
  const { client, root } = display
  const covered = new Set<number>()
  // Windows that can be transparent have a fourth byte, for how solid they are.
  const backgroundPixel = 0xff000000 + color

  async function look(window: number): Promise<void> {
    if ((await display.number(window, '_NET_WM_PID')) !== browser || covered.has(window)) return
    covered.add(window)
    // Also the window itself, for it is bare for a moment when the cover has gone.
    client.ChangeWindowAttributes(window, { eventMask: 0, backgroundPixel })
    const cover = client.AllocID()
    client.CreateWindow(cover, window, 0, 0, SIZE, SIZE, 0, 0, 0, 0, { backgroundPixel })
    client.MapWindow(cover)
  }

  const listen = ({ name, wid, overrideRedirect }: XEvent) => {
    const isNew = name === 'CreateNotify' && !overrideRedirect
    if (isNew) client.ChangeWindowAttributes(wid, { eventMask: PropertyChange })
    // A window can have gone again.
    if (isNew || name === 'PropertyNotify') look(wid).catch(() => {})
  }
  client.on('event', listen)
  client.ChangeWindowAttributes(root, { eventMask: SubstructureNotify })
  return () => {
    client.off('event', listen)
    // The covers go with it.
    display.close()
  }
}
