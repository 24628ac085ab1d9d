import type { Reminded } from '../../../../bridge/HostEvents'
import type { JsonFile } from '../../../settings/JsonFile'
import type { SystemNotification } from '../../DesktopShell'
import { type BusObject, daemon, type SessionBus } from './SessionBus'

const name = 'org.freedesktop.Notifications'
const service: BusObject = { destination: name, path: '/org/freedesktop/Notifications', interface: name }
const UNTIL_DISMISSED = 0
const AS_USUAL = -1

/** One that can be clicked. Its id counts for as long as the service runs that shows it, which may outlive us. */
interface Shown {
  id: unknown
  service: string
  notification: SystemNotification
}

/** The desktop's own notifications: under our name, and heard whatever becomes of the window. */
export class Notifications {
  private shown: Shown[] = []
  private readonly ready: Promise<void>

  constructor(
    private readonly bus: SessionBus,
    private readonly icon: string,
    private readonly file: JsonFile,
    private readonly onClick: (about: Reminded) => void,
  ) {
    this.ready = this.begin()
    // Whoever shows one hears of it.
    this.ready.catch(() => {})
  }

  async show(notification: SystemNotification): Promise<void> {
    await this.ready
    await this.send(notification)
  }

  private async begin(): Promise<void> {
    await Promise.all([
      this.bus.listen(name, 'ActionInvoked', ([id]) => this.open(id)),
      this.bus.listen(name, 'NotificationClosed', ([id]) => this.forget(id)),
    ])
    const left = this.file.read() as Shown[] | null
    if (!left?.length) return
    const current = await this.identify().catch(() => null)
    for (const { id, service, notification } of left) if (service === current) await this.renew(id, notification)
    this.keep(this.shown)
  }

  /** Some services tell of a click only the process that has sent the notification, so it is sent again. */
  private async renew(id: unknown, notification: SystemNotification): Promise<void> {
    try {
      await this.withdraw(id)
      await this.send({ ...notification, silent: true })
    } catch {
      // The person has closed it meanwhile.
    }
  }

  private async send(notification: SystemNotification): Promise<void> {
    const { title, body, silent, stays, about } = notification
    const actions = about ? ['default', 'Open'] : []
    const hints = [silent ? ['suppress-sound', ['b', true]] : ['sound-name', ['s', 'message-new-instant']]]
    const values = ['velnor', 0, this.icon, title, body, actions, hints, stays ? UNTIL_DISMISSED : AS_USUAL]
    const id = await this.bus.call(service, 'Notify', 'susssasa{sv}i', values)
    if (!about) return
    const shown = { id, service: await this.identify(), notification }
    this.keep([...this.shown, shown])
  }

  /** We hear of the notifications of all programs. Not every desktop takes away the one that was clicked. */
  private open(id: unknown): void {
    const about = this.shown.find(shown => shown.id === id)?.notification.about
    if (!about) return
    this.onClick(about)
    this.withdraw(id).catch(() => {})
  }

  private forget(id: unknown): void {
    if (this.shown.some(shown => shown.id === id)) this.keep(this.shown.filter(shown => shown.id !== id))
  }

  private withdraw(id: unknown): Promise<unknown> {
    return this.bus.call(service, 'CloseNotification', 'u', [id])
  }

  private keep(shown: Shown[]): void {
    this.shown = shown
    this.file.write(shown)
  }

  /** The running service: its address on the bus, and the bus. */
  private async identify(): Promise<string> {
    const parts = [this.bus.call(daemon, 'GetId'), this.bus.call(daemon, 'GetNameOwner', 's', [name])]
    return (await Promise.all(parts)).join()
  }
}
