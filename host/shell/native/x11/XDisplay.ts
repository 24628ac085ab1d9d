import x11, { type Answer, type Client, type Display, type XEvent } from 'x11'

/** Milliseconds that a window manager may take to answer. */
const PATIENCE = 1000

const FAR_AWAY = -20_000

/** A request's answer as a promise. */
export function ask<Value>(request: (answer: Answer<Value>) => void): Promise<Value> {
  return new Promise((resolve, reject) =>
    request((error, value) => {
      if (error) reject(error)
      else resolve(value)
      // Tells the package that the error is dealt with.
      return true
    }),
  )
}

/** The connection to the X server. */
export class XDisplay {
  readonly client: Client
  readonly root: number
  private readonly atoms = new Map<string, Promise<number>>()

  private constructor(readonly setup: Display) {
    this.client = setup.client
    this.root = setup.screen[0].root
  }

  static connect(): Promise<XDisplay> {
    return new Promise((resolve, reject) => {
      // This listener stays, but later errors change nothing: they concern other programs' windows that have just gone.
      x11.createClient((error, setup) => (error ? reject(error) : resolve(new XDisplay(setup)))).on('error', reject)
    })
  }

  /**
   * The X server's number for a name. It never changes, so it is remembered. Whoever has to catch a window before it is
   * shown has no time to ask twice.
   */
  atom(name: string): Promise<number> {
    const known = this.atoms.get(name) ?? ask<number>(answer => this.client.InternAtom(false, name, answer))
    this.atoms.set(name, known)
    return known
  }

  /** Empty where the window has no such property. */
  async property(window: number, name: string): Promise<Buffer> {
    const atom = await this.atom(name)
    return (await ask<{ data: Buffer }>(answer => this.client.GetProperty(0, window, atom, 0, 0, 256, answer))).data
  }

  async number(window: number, name: string): Promise<number | null> {
    const data = await this.property(window, name)
    return data.length >= 4 ? data.readUInt32LE(0) : null
  }

  async setProperty(window: number, name: string, type: string, values: number[]): Promise<void> {
    this.client.ChangeProperty(0, window, await this.atom(name), await this.atom(type), 32, values)
  }

  /** Brings a window to the front. It asks as a task bar does, since every window manager obeys that. */
  async activate(window: number): Promise<void> {
    this.client.SendClientMessage(this.root, window, await this.atom('_NET_ACTIVE_WINDOW'), 32, [2, 0, 0])
  }

  /** A window that is shown from now on is out of sight, and the window manager is told nothing of it. */
  moveAway(window: number): void {
    this.client.ChangeWindowAttributes(window, { overrideRedirect: 1 })
    this.client.MoveWindow(window, FAR_AWAY, FAR_AWAY)
  }

  /** Resolves with the window's next event of that name, or when it takes too long. */
  next(window: number, name: string, patience = PATIENCE): Promise<void> {
    return new Promise(resolve => {
      const end = () => {
        clearTimeout(timeout)
        this.client.off('event', listen)
        resolve()
      }
      const listen = (event: XEvent) => void (event.wid === window && event.name === name && end())
      const timeout = setTimeout(end, patience)
      this.client.on('event', listen)
    })
  }

  close(): void {
    this.client.terminate()
  }
}
