import { join } from 'node:path'
import { JsonFile } from '../settings/JsonFile'
import type { Bounds, ShellWindow, WindowOptions } from '../shell/DesktopShell'

interface WindowState {
  bounds: Bounds
  maximized: boolean
}

const defaultBounds = { width: 1200, height: 750 }

/** The main window's size and place, as the person last left it. */
export class KeptWindowState {
  private readonly file: JsonFile
  private readonly state: WindowState

  constructor(profile: string) {
    this.file = new JsonFile(join(profile, 'window.json'))
    this.state = readState(this.file.read())
  }

  get windowOptions(): WindowOptions {
    return { page: '/', minimum: { width: 600, height: 400 }, ...this.state }
  }

  follow(window: ShellWindow): void {
    const change = (changes: Partial<WindowState>) => this.file.write(Object.assign(this.state, changes))
    window.on('bounds', bounds => change({ bounds }))
    window.on('maximize', () => change({ maximized: true }))
    window.on('unmaximize', () => change({ maximized: false }))
  }

  written(): Promise<void> {
    return this.file.written()
  }
}

function readState(stored: unknown): WindowState {
  const { bounds, maximized } = { ...(stored as Partial<WindowState> | null) }
  const { width, height, x, y } = { ...bounds }
  if (!width || !height || ![width, height].every(Number.isInteger)) return { bounds: defaultBounds, maximized: false }
  const position = Number.isInteger(x) && Number.isInteger(y) ? { x, y } : {}
  return { bounds: { width, height, ...position }, maximized: maximized === true }
}
