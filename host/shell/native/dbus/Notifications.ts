import type { SystemNotification } from '../../DesktopShell'
import type { SessionBus } from './SessionBus'

const name = 'org.freedesktop.Notifications'
const service = { destination: name, path: '/org/freedesktop/Notifications', interface: name }
const UNTIL_DISMISSED = 0
const AS_USUAL = -1

/** The desktop's own notifications: under our name, and heard whatever becomes of the window. */
export class Notifications {
  private readonly clicks = new Map<unknown, () => void>()
  private readonly listening: Promise<unknown>

  constructor(
    private readonly bus: SessionBus,
    private readonly icon: string,
  ) {
    this.listening = Promise.all([
      bus.listen(name, 'ActionInvoked', ([id]) => this.open(id)),
      bus.listen(name, 'NotificationClosed', ([id]) => this.clicks.delete(id)),
    ])
  }

  async show({ title, body, silent, stays, onClick }: SystemNotification): Promise<void> {
    await this.listening
    const actions = onClick ? ['default', 'Open'] : []
    const hints = [silent ? ['suppress-sound', ['b', true]] : ['sound-name', ['s', 'message-new-instant']]]
    const values = ['velnor', 0, this.icon, title, body, actions, hints, stays ? UNTIL_DISMISSED : AS_USUAL]
    const id = await this.bus.call(service, 'Notify', 'susssasa{sv}i', values)
    if (onClick) this.clicks.set(id, onClick)
  }

  /** We hear of the notifications of all programs. Not every desktop takes away the one that was clicked. */
  private open(id: unknown): void {
    const onClick = this.clicks.get(id)
    if (!onClick) return
    onClick()
    this.bus.call(service, 'CloseNotification', 'u', [id]).catch(() => {})
  }
}
