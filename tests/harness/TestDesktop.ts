import { execFile, spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { promisify } from 'node:util'
import x11, { type Display } from 'x11'
import { eventually } from './eventually'

/** A Linux desktop of the test's own: a display, a window manager, a session bus and a service for notifications. */
export class TestDesktop {
  readonly environment: NodeJS.ProcessEnv = { ...process.env, WAYLAND_DISPLAY: undefined, XDG_SESSION_TYPE: 'x11' }
  private readonly programs: ChildProcess[] = []
  private onEnd = () => {}

  static async start(): Promise<TestDesktop> {
    const desktop = new TestDesktop()
    const { environment } = desktop
    environment['DISPLAY'] =
      `:${await desktop.firstLineOf('Xvfb', '-displayfd', '1', '-screen', '0', '1400x900x24', '-noreset')}`
    environment['DBUS_SESSION_BUS_ADDRESS'] = await desktop.firstLineOf(
      'dbus-daemon',
      '--session',
      '--nofork',
      '--print-address',
    )
    desktop.open('openbox')
    desktop.open('dunst')
    await eventually(() => Promise.all([desktop.xdotool('get_desktop'), desktop.run('dunstctl', 'count')]))
    return desktop
  }

  /** It runs until the desktop ends. */
  open(program: string, ...args: string[]): ChildProcess {
    const started = spawn(program, args, { env: this.environment, stdio: ['ignore', 'pipe', 'ignore'] })
    this.programs.push(started)
    return started
  }

  async run(program: string, ...args: string[]): Promise<string> {
    return (await promisify(execFile)(program, args, { env: this.environment })).stdout.trim()
  }

  xdotool(...args: string[]): Promise<string> {
    return this.run('xdotool', ...args)
  }

  /** The title of the window that has the focus. */
  focused(): Promise<string> {
    return this.xdotool('getactivewindow', 'getwindowname').catch(() => '')
  }

  /** Grows by each new colour of that place on the screen. */
  async watchColor(x: number, y: number): Promise<number[]> {
    const colors: number[] = []
    const { client, screen } = await this.connect()
    const looking = setInterval(() => {
      client.GetImage(2, screen[0].root, x, y, 1, 1, 0xffffff, (_error, { data }) => {
        const color = data.readUIntLE(0, 3)
        if (color !== colors.at(-1)) colors.push(color)
      })
    }, 10)
    this.onEnd = () => {
      clearInterval(looking)
      client.terminate()
    }
    return colors
  }

  end(): void {
    this.onEnd()
    for (const program of this.programs.toReversed()) program.kill()
  }

  private connect(): Promise<Display> {
    return new Promise((resolve, reject) =>
      x11
        .createClient({ display: this.environment['DISPLAY'] }, (error, display) =>
          error ? reject(error) : resolve(display),
        )
        // At the end the display can go before the connection has.
        .on('error', reject),
    )
  }

  private async firstLineOf(program: string, ...args: string[]): Promise<string> {
    const [output] = (await once(this.open(program, ...args).stdout!, 'data')) as [Buffer]
    return String(output).trim()
  }
}
