import { scopedLogger } from '../../log/scopedLogger'
import type { Panel } from '../DesktopShell'
import type { NativePanel } from '../native/NativeDesktop'
import type { ApplicationWindow } from './ApplicationWindow'

const log = scopedLogger('windows')

/** Where the system lets us at the window it is a panel; elsewhere a small plain window, minimised while hidden. */
export async function makePanel(window: ApplicationWindow, expected: NativePanel | null): Promise<Panel> {
  const native = await expected?.take().then(
    () => expected,
    (error: unknown) => log.error('Make a window a panel', error),
  )
  if (!native) await window.hide()
  const shown = native ?? window
  return { window, show: () => shown.show(), hide: () => shown.hide(), setHeight: height => window.setHeight(height) }
}
