import { join } from 'node:path'
import type { Host } from '../Host'
import { JsonFile } from '../settings/JsonFile'
import type { Bounds, ShellWindow } from '../shell/DesktopShell'

export interface WindowState {
  bounds: Bounds
  maximized: boolean
}

/** The main window's size and place, as the person last left it. */
export class KeptWindowState {
  private readonly file: JsonFile
  readonly state: WindowState

  constructor(host: Pick<Host, 'profile' | 'beforeQuit'>, defaults: Bounds) {
    this.file = new JsonFile(join(host.profile, 'window.json'))
    this.state = readState(this.file.read(), defaults)
    host.beforeQuit(() => this.file.written())
  }

  follow(window: ShellWindow): void {
    const change = (changes: Partial<WindowState>) => this.file.write(Object.assign(this.state, changes))
    window.on('bounds', bounds => change({ bounds }))
    window.on('maximize', () => change({ maximized: true }))
    window.on('unmaximize', () => change({ maximized: false }))
  }
}

function readState(stored: unknown, defaults: Bounds): WindowState {
  const { bounds, maximized } = { ...(stored as Partial<WindowState> | null) }
  const { width, height, x, y } = { ...bounds }
  if (!width || !height || ![width, height].every(Number.isInteger)) return { bounds: defaults, maximized: false }
  const position = Number.isInteger(x) && Number.isInteger(y) ? { x, y } : {}
  return { bounds: { width, height, ...position }, maximized: maximized === true }
}
