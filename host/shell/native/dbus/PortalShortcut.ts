import { randomUUID } from 'node:crypto'
import type { ShortcutResult } from '../../DesktopShell'
import { keysymName } from '../keysyms'
import type { SessionBus } from './SessionBus'

type Results = [name: string, variant: [signature: unknown, values: unknown[]]][]

const destination = 'org.freedesktop.portal.Desktop'
const portal = {
  destination,
  path: '/org/freedesktop/portal/desktop',
  interface: 'org.freedesktop.portal.GlobalShortcuts',
}
const modifierNames: Record<string, string> = { ctrl: 'CTRL', alt: 'ALT', shift: 'SHIFT', meta: 'LOGO' }

/** Under Wayland the desktop binds the keys for us, and may ask the person first. */
export class PortalShortcut {
  private readonly waiting = new Map<string, (results: Results | null) => void>()
  private readonly listening: Promise<unknown>
  private bound: { session: string; onPress: () => void } | null = null

  constructor(private readonly bus: SessionBus) {
    this.listening = Promise.all([
      bus.listen(portal.interface, 'Activated', ([session]) => {
        if (this.bound && session === this.bound.session) this.bound.onPress()
      }),
      bus.listen('org.freedesktop.portal.Request', 'Response', ([code, results], path = '') => {
        this.waiting.get(path.slice(path.lastIndexOf('/') + 1))?.(code === 0 ? (results as Results) : null)
      }),
    ])
  }

  async bind(keys: string[], onPress: () => void): Promise<ShortcutResult> {
    await this.listening
    await this.release()
    if (keys.length === 0) return 'bound'

    const created = await this.request('CreateSession', '', [], [text('session_handle_token', newToken())])
    const session = created?.find(([name]) => name === 'session_handle')?.[1][1][0]
    if (typeof session !== 'string') return 'unavailable'
    this.bound = { session, onPress }

    const trigger = keys.map(key => modifierNames[key] ?? keysymName(key)).join('+')
    const shortcut = ['quick-capture', [text('description', 'Quick Capture'), text('preferred_trigger', trigger)]]
    return (await this.request('BindShortcuts', 'oa(sa{sv})s', [session, [shortcut], ''])) ? 'bound' : 'unavailable'
  }

  private async release(): Promise<void> {
    const path = this.bound?.session
    this.bound = null
    if (path) await this.bus.call({ destination, path, interface: 'org.freedesktop.portal.Session' }, 'Close')
  }

  /** The desktop answers later, with a signal that bears our token. Null when it has refused. */
  private async request(method: string, signature: string, values: unknown[], options: unknown[] = []) {
    const token = newToken()
    const answered = new Promise<Results | null>(resolve => this.waiting.set(token, resolve))
    try {
      await this.bus.call(portal, method, `${signature}a{sv}`, [...values, [text('handle_token', token), ...options]])
      return await answered
    } finally {
      this.waiting.delete(token)
    }
  }
}

const text = (name: string, value: string) => [name, ['s', value]]
const newToken = () => `velnor${randomUUID().replaceAll('-', '')}`
