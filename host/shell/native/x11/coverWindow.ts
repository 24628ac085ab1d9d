import type { Extensions } from 'x11'
import { followNewWindows } from './followNewWindows'
import { ask, type XDisplay } from './XDisplay'

/** Larger than any screen; the window cuts it off. */
const SIZE = 0x7fff
/**
 * The point at which the page is known to be painted. In every first picture of a page it shows only the ground, even
 * below a title that the browser draws itself.
 */
const [X, Y] = [3, 40]
const PAUSE = 10
/** Between two shades that count as the same, for each of red, green and blue. */
const TOLERANCE = 3

/**
 * The browser fills a new window with colours of its own, some of them white, until its page is painted. So a plain
 * area lies over the window, with a hole of one pixel. It goes when the page's own colour shows in the hole, or when
 * the answered function is called. `display` has to be a connection for this alone.
 */
export async function coverWindow(display: XDisplay, browser: number, color: number): Promise<() => void> {
  const { client } = display
  const shape = await ask<Extensions['shape']>(answer => client.require('shape', answer))
  const covered = new Set<number>()
  // Windows that can be transparent have a fourth byte, for how solid they are.
  const solid = (shade: number) => ({ backgroundPixel: 0xff000000 + shade })

  async function look(window: number): Promise<void> {
    if ((await display.number(window, '_NET_WM_PID')) !== browser || covered.has(window)) return
    covered.add(window)
    // This window draws its own shadow, and a cover would fill the ground of the shadow as well.
    if ((await display.property(window, '_GTK_FRAME_EXTENTS')).some(byte => byte > 0)) return
    // In the hole the empty window shows, so it gets another colour than the page.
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

  const stop = followNewWindows(display, look)

  let isOver = false
  function uncover(): void {
    if (isOver) return
    isOver = true
    clearInterval(looking)
    stop()
    // When the covers have gone, the windows show their own ground for a moment. It gets the page's colour.
    for (const window of covered) client.ChangeWindowAttributes(window, solid(color))
    // The covers belong to this connection, and go with it.
    display.close()
  }
  return uncover
}
