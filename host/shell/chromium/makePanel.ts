import { scopedLogger } from '../../log/scopedLogger'
import type { Panel } from '../DesktopShell'
import type { NativePanel } from '../native/NativeDesktop'
import type { ApplicationWindow } from './ApplicationWindow'

const log = scopedLogger('windows')

/**
 * Makes the window a panel above all others where the system lets us. Elsewhere it stays a small plain window, which is
 * minimized while it is hidden.
 */
export async function makePanel(window: ApplicationWindow, expected: NativePanel | null): Promise<Panel> {
  const native = await expected?.take().then(
    () => expected,
    (error: unknown) => log.error('Make a window a panel', error),
  )
  if (!native) await window.hide()
  const shown = native ?? window
  return { window, show: () => shown.show(), hide: () => shown.hide(), setHeight: height => window.setHeight(height) }
}
