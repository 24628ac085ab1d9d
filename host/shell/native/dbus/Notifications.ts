import type { Reminded } from '../../../../bridge/HostEvents'
import type { SystemNotification } from '../../DesktopShell'
import type { BusObject, SessionBus } from './SessionBus'

const name = 'org.freedesktop.Notifications'
const service: BusObject = { destination: name, path: '/org/freedesktop/Notifications', interface: name }
const UNTIL_DISMISSED = 0
const AS_USUAL = -1

/**
 * Shows notifications through the desktop and not through the browser. So they have our name, and a click is heard even
 * when the window has gone.
 */
export class Notifications {
  /** What can be clicked, by the id that the desktop has given it. */
  private readonly shown = new Map<unknown, Reminded>()
  private readonly ready: Promise<unknown>

  constructor(
    private readonly bus: SessionBus,
    private readonly icon: string,
    private readonly onClick: (about: Reminded) => void,
  ) {
    this.ready = Promise.all([
      this.bus.listen(name, 'ActionInvoked', ([id]) => this.follow(id)),
      this.bus.listen(name, 'NotificationClosed', ([id]) => this.shown.delete(id)),
    ])
    // A failure is reported by `show`, which waits for the same promise.
    this.ready.catch(() => {})
  }

  async show({ title, body, silent, stays, about }: SystemNotification): Promise<void> {
    await this.ready
    const actions = about ? ['default', 'Open'] : []
    const hints = [silent ? ['suppress-sound', ['b', true]] : ['sound-name', ['s', 'message-new-instant']]]
    const values = ['velnor', 0, this.icon, title, body, actions, hints, stays ? UNTIL_DISMISSED : AS_USUAL]
    const id = await this.bus.call(service, 'Notify', 'susssasa{sv}i', values)
    if (about) this.shown.set(id, about)
  }

  withdrawAll(isOver: (about: Reminded) => boolean): void {
    for (const [id, about] of this.shown) if (isOver(about)) this.withdraw(id)
  }

  /**
   * Called for clicks on the notifications of all programs. Ours is then taken away, since not every desktop does that.
   */
  private follow(id: unknown): void {
    const about = this.shown.get(id)
    if (!about) return
    this.onClick(about)
    this.withdraw(id)
  }

  /** Where it can't be taken away, the person has closed it meanwhile. */
  private withdraw(id: unknown): void {
    this.bus.call(service, 'CloseNotification', 'u', [id]).catch(() => {})
  }
}
