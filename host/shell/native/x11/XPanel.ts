import { setTimeout as wait } from 'node:timers/promises'
import x11, { type Extensions, type XEvent } from 'x11'
import { capturePath } from '../../../../bridge/QuickCaptureBridge'
import type { NativePanel } from '../NativeDesktop'
import {
  firstPosition,
  fitInto,
  nearestDisplay,
  recalculatePositionToDisplay,
  type DisplayBounds,
  type Position,
  type Size,
} from './displays'
import { ask, type XDisplay } from './XDisplay'

const { PropertyChange, StructureNotify, SubstructureNotify, SubstructureRedirect } = x11.eventMask
/** The browser names the class of an application's window after its address. */
const className = capturePath.replaceAll('/', '')
const LONGEST_SEARCH = 15_000
const ALL_DESKTOPS = 0xffffffff
const WITHOUT_FRAME = [2, 0, 0, 0, 0]
const panelStates = ['_NET_WM_STATE_ABOVE', '_NET_WM_STATE_SKIP_TASKBAR', '_NET_WM_STATE_SKIP_PAGER']

/**
 * A window that is taken from the window manager while it is hidden. The manager then forgets it, and has to be told
 * everything anew.
 */
export class XPanel implements NativePanel {
  private window = 0
  private position: Position | null = null
  private focusedBefore: number | null = null
  private readonly found: Promise<void>

  private constructor(
    private readonly display: XDisplay,
    browser: number,
  ) {
    this.found = this.find(browser).then(window => this.catchUnseen(window))
    // A failure is reported by `take`, which waits for the same promise.
    this.found.catch(() => {})
  }

  static expect(display: XDisplay, browser: number): XPanel {
    return new XPanel(display, browser)
  }

  /** Called when the browser has opened the window. Only from here on the time for finding it counts. */
  take(): Promise<void> {
    const isTooLate = wait(LONGEST_SEARCH, undefined, { ref: false }).then(() => {
      throw new Error('The window did not appear on this display')
    })
    return Promise.race([this.found, isTooLate])
  }

  async show(): Promise<void> {
    const { display, window } = this
    const focused = await display.number(display.root, '_NET_ACTIVE_WINDOW')
    if (focused !== window) this.focusedBefore = focused
    if (await this.isMapped()) return display.activate(window)

    const states = await Promise.all(panelStates.map(state => display.atom(state)))
    const { x, y } = await this.placeAtPointer()
    await display.setProperty(window, '_MOTIF_WM_HINTS', '_MOTIF_WM_HINTS', WITHOUT_FRAME)
    await display.setProperty(window, '_NET_WM_STATE', 'ATOM', states)
    await display.setProperty(window, '_NET_WM_DESKTOP', 'CARDINAL', [ALL_DESKTOPS])

    const mapped = display.next(window, 'MapNotify')
    display.client.MoveWindow(window, x, y)
    display.client.MapWindow(window)
    // Some window managers show it only now.
    await display.activate(window)
    await mapped
    // Some have put it elsewhere.
    display.client.MoveWindow(window, x, y)
  }

  async hide(): Promise<void> {
    const { display, window, focusedBefore } = this
    const hasFocus = (await display.number(display.root, '_NET_ACTIVE_WINDOW')) === window
    const { destX: x, destY: y } = await ask<{ destX: number; destY: number }>(answer =>
      display.client.TranslateCoordinates(window, display.root, 0, 0, answer),
    )
    this.position = { x, y }
    await this.withdraw()
    if (hasFocus && focusedBefore) await display.activate(focusedBefore)
  }

  /**
   * Watches all new windows until ours is among them. A window gets the class by which we know it a moment after it is
   * made, and before it is shown.
   */
  private find(browser: number): Promise<number> {
    const { client, root } = this.display
    return new Promise(resolve => {
      const look = ({ name, wid, overrideRedirect }: XEvent) => {
        const isNew = name === 'CreateNotify' && !overrideRedirect
        if (isNew) client.ChangeWindowAttributes(wid, { eventMask: PropertyChange | StructureNotify })
        if (!isNew && name !== 'PropertyNotify') return
        void this.isOurs(wid, browser).then(isOurs => {
          if (!isOurs) return
          client.off('event', look)
          client.ChangeWindowAttributes(root, { eventMask: 0 })
          resolve(wid)
        })
      }
      client.on('event', look)
      client.ChangeWindowAttributes(root, { eventMask: SubstructureNotify })
    })
  }

  private isOurs(window: number, browser: number): Promise<boolean> {
    return Promise.all([this.display.property(window, 'WM_CLASS'), this.display.number(window, '_NET_WM_PID')]).then(
      ([name, process]) => process === browser && name.includes(className),
      () => false,
    )
  }

  /**
   * The browser shows every window that it opens. So this one is moved far away first, and the window manager is told
   * nothing of it.
   */
  private async catchUnseen(window: number): Promise<void> {
    const { display } = this
    this.window = window
    const mapped = display.next(window, 'MapNotify', LONGEST_SEARCH)
    display.moveAway(window)
    if (!(await this.isMapped())) await mapped

    await this.withdraw()
    display.client.ChangeWindowAttributes(window, { overrideRedirect: 0 })
  }

  private async isMapped(): Promise<boolean> {
    const { client } = this.display
    return (await ask<{ mapState: number }>(answer => client.GetWindowAttributes(this.window, answer))).mapState > 0
  }

  private async withdraw(): Promise<void> {
    const { display, window } = this
    const unmapped = display.next(window, 'UnmapNotify')
    display.client.UnmapWindow(window)
    const notice = { name: 'UnmapNotify', event: display.root, wid: window, fromConfigure: false }
    display.client.SendEvent(display.root, 0, SubstructureRedirect | SubstructureNotify, notice)
    await unmapped
  }

  private async placeAtPointer(): Promise<Position> {
    const { client, root } = this.display
    const [displays, size, { rootX, rootY }] = await Promise.all([
      this.listDisplays(),
      this.sizeOf(this.window),
      ask<{ rootX: number; rootY: number }>(answer => client.QueryPointer(root, answer)),
    ])
    const target = nearestDisplay(displays, { x: rootX, y: rootY })
    if (!this.position) return firstPosition(target, size)
    // The display on which it stood may have gone, or be a larger one.
    const place = recalculatePositionToDisplay(this.position, nearestDisplay(displays, this.position), target)
    return fitInto(target, size, place)
  }

  private async listDisplays(): Promise<DisplayBounds[]> {
    const { client, root } = this.display
    const listed = await ask<Extensions['xinerama']>(answer => client.require('xinerama', answer))
      .then(xinerama => ask<DisplayBounds[]>(answer => xinerama.QueryScreens(answer)))
      .catch(() => [])
    return listed.length > 0 ? listed : [{ ...(await this.sizeOf(root)), x: 0, y: 0 }]
  }

  private sizeOf(window: number): Promise<Size> {
    return ask(answer => this.display.client.GetGeometry(window, answer))
  }
}
