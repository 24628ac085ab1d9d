import type { Bounds } from '../DesktopShell'
import type { BrowserPage } from './BrowserPage'

export type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen'

export interface Placement {
  state: WindowState
  bounds: Bounds
}

/** Where a window of the browser stands on the screen. */
export class WindowPlacement {
  constructor(
    private readonly page: BrowserPage,
    private readonly minimum = { width: 0, height: 0 },
  ) {}

  async read(): Promise<Placement> {
    const { bounds } = await this.page.send('Browser.getWindowForTarget')
    const { left, top, width, height, windowState } = bounds as Record<string, number> & { windowState: WindowState }
    return { state: windowState, bounds: { x: left, y: top, width: width!, height: height! } }
  }

  async resize({ width, height }: Bounds): Promise<void> {
    await this.set({ width, height })
  }

  async setState(state: WindowState): Promise<void> {
    const { state: previous } = await this.read()
    if (previous === state) return
    // The browser cannot go from one special state to another, such as from minimized to maximized.
    if (previous !== 'normal') await this.set({ windowState: 'normal' })
    if (state !== 'normal') await this.set({ windowState: state })
  }

  /** The browser lets people make a window as small as they like. Then it gets its minimum size back. */
  async keepMinimum({ width, height }: Bounds): Promise<void> {
    const enough = { width: Math.max(width, this.minimum.width), height: Math.max(height, this.minimum.height) }
    if (enough.width !== width || enough.height !== height) await this.resize(enough)
  }

  private async set(bounds: Record<string, unknown>): Promise<void> {
    const { windowId } = await this.page.send('Browser.getWindowForTarget')
    await this.page.send('Browser.setWindowBounds', { windowId, bounds })
  }
}
