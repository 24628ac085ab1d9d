import x11, { type Extensions, type XEvent } from 'x11'
import { ask, type XDisplay } from './XDisplay'

const { PropertyChange, SubstructureNotify } = x11.eventMask
/** Larger than any screen; the window cuts it off. */
const SIZE = 0x7fff
/** Bare ground in every first picture of the page, also below a title that the browser draws itself. */
const [X, Y] = [3, 40]
const PAUSE = 10
/** Between two shades that count as the same, for each of red, green and blue. */
const TOLERANCE = 3

/**
 * The browser fills a new window with colours of its own, some of them white, until its page is painted. A plain area
 * lies over all that but for one pixel, and goes when the page's own colour shows there, or when the answer is called.
 * The display is for this alone.
 */
export async function coverWindow(display: XDisplay, browser: number, color: number): Promise<() => void> {
  const { client, root } = display
  const shape = await ask<Extensions['shape']>(answer => client.require('shape', answer))
  const covered = new Set<number>()
  // Windows that can be transparent have a fourth byte, for how solid they are.
  const solid = (shade: number) => ({ backgroundPixel: 0xff000000 + shade })

  async function look(window: number): Promise<void> {
    if ((await display.number(window, '_NET_WM_PID')) !== browser || covered.has(window)) return
    covered.add(window)
    // It draws its own shadow, on ground that a cover would fill.
    if ((await display.property(window, '_GTK_FRAME_EXTENTS')).some(byte => byte > 0)) return
    // What is bare must not be taken for the page.
    client.ChangeWindowAttributes(window, { eventMask: 0, ...solid(color ^ 0x808080) })
    const cover = client.AllocID()
    client.CreateWindow(cover, window, 0, 0, SIZE, SIZE, 0, 0, 0, 0, solid(color))
    shape.Rectangles(0, 0, cover, 0, 0, [
      [0, 0, SIZE, Y],
      [0, Y, X, 1],
      [X + 1, Y, SIZE, 1],
      [0, Y + 1, SIZE, SIZE],
    ])
    client.MapWindow(cover)
  }

  /** A window that is not on the screen yet has no pixels. */
  async function isPainted(window: number): Promise<boolean> {
    const { data } = await ask<{ data: Buffer }>(answer => client.GetImage(2, window, X, Y, 1, 1, 0xffffff, answer))
    return [0, 8, 16].every((bits, byte) => Math.abs(data[byte]! - ((color >> bits) & 0xff)) <= TOLERANCE)
  }

  const looking = setInterval(() => {
    for (const window of covered) {
      isPainted(window).then(
        painted => painted && uncover(),
        () => {},
      )
    }
  }, PAUSE)

  const listen = ({ name, wid, overrideRedirect }: XEvent) => {
    const isNew = name === 'CreateNotify' && !overrideRedirect
    if (isNew) client.ChangeWindowAttributes(wid, { eventMask: PropertyChange })
    // A window can have gone again.
    if (isNew || name === 'PropertyNotify') look(wid).catch(() => {})
  }
  client.on('event', listen)
  client.ChangeWindowAttributes(root, { eventMask: SubstructureNotify })

  let isOver = false
  function uncover(): void {
    if (isOver) return
    isOver = true
    clearInterval(looking)
    client.off('event', listen)
    // They are bare for a moment when their covers have gone.
    for (const window of covered) client.ChangeWindowAttributes(window, solid(color))
    // The covers go with it.
    display.close()
  }
  return uncover
}
