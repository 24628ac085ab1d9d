import type { Reminded } from '../../../../bridge/HostEvents'
import type { JsonFile } from '../../../settings/JsonFile'
import type { SecureStorage, SystemNotification } from '../../DesktopShell'
import { type BusObject, daemon, type SessionBus } from './SessionBus'

const name = 'org.freedesktop.Notifications'
const service: BusObject = { destination: name, path: '/org/freedesktop/Notifications', interface: name }
const UNTIL_DISMISSED = 0
const AS_USUAL = -1

/**
 * A notification on the screen that can be clicked. The desktop's service has given it the id, and forgets it when that
 * service ends.
 */
interface Shown {
  id: unknown
  service: string
  notification: SystemNotification
  /**
   * The notification as the file keeps it. It is encrypted, since it can hold words of an encrypted vault, and absent
   * without a key ring.
   */
  sealed?: string
}

type Kept = Pick<Shown, 'id' | 'service' | 'sealed'> & Pick<SystemNotification, 'about'>

/**
 * Shows notifications through the desktop and not through the browser. So they have our name, and a click is heard even
 * when the window has gone.
 */
export class Notifications {
  private shown: Shown[] = []
  private readonly ready: Promise<void>

  constructor(
    private readonly bus: SessionBus,
    private readonly icon: string,
    private readonly file: JsonFile,
    private readonly secureStorage: SecureStorage,
    private readonly onClick: (about: Reminded) => void,
  ) {
    this.ready = this.begin()
    // A failure is reported by `show`, which waits for the same promise.
    this.ready.catch(() => {})
  }

  async show(notification: SystemNotification): Promise<void> {
    await this.ready
    await this.send(notification)
  }

  private async begin(): Promise<void> {
    await Promise.all([
      this.bus.listen(name, 'ActionInvoked', ([id]) => this.follow(id)),
      this.bus.listen(name, 'NotificationClosed', ([id]) => this.forget(id)),
    ])
    const left = this.file.read() as Kept[] | null
    if (!left?.length) return
    const current = await this.identify().catch(() => null)
    for (const kept of left) {
      if (kept.service !== current) continue
      const notification = await this.open(kept)
      if (notification) await this.renew(kept.id, notification)
      // Its words cannot be read without the key ring, so it cannot be sent again. It stays as it is.
      else this.shown.push({ ...kept, notification: { title: '', body: '', about: kept.about } })
    }
    this.keep(this.shown)
  }

  /** Null without the key ring. */
  private async open({ sealed }: Kept): Promise<SystemNotification | null> {
    try {
      return JSON.parse(await this.secureStorage.decrypt(Buffer.from(sealed ?? '', 'base64'))) as SystemNotification
    } catch {
      return null
    }
  }

  /** Some services tell of a click only the process that has sent the notification, so it is sent again. */
  private async renew(id: unknown, notification: SystemNotification): Promise<void> {
    try {
      await this.withdraw(id)
      await this.send({ ...notification, silent: true })
    } catch {
      // The person has closed it meanwhile, so there is nothing to renew.
    }
  }

  private async send(notification: SystemNotification): Promise<void> {
    const { title, body, silent, stays, about } = notification
    const actions = about ? ['default', 'Open'] : []
    const hints = [silent ? ['suppress-sound', ['b', true]] : ['sound-name', ['s', 'message-new-instant']]]
    const values = ['velnor', 0, this.icon, title, body, actions, hints, stays ? UNTIL_DISMISSED : AS_USUAL]
    const id = await this.bus.call(service, 'Notify', 'susssasa{sv}i', values)
    if (!about) return
    const shown: Shown = { id, service: await this.identify(), notification }
    this.keep([...this.shown, shown])
    const sealed = await this.secureStorage.encrypt(JSON.stringify(notification)).catch(() => null)
    if (!sealed) return
    shown.sealed = Buffer.from(sealed).toString('base64')
    this.keep(this.shown)
  }

  /**
   * Called for clicks on the notifications of all programs. Ours is then taken away, since not every desktop does that.
   */
  private follow(id: unknown): void {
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
    this.file.write(shown.map(({ notification: { about }, ...kept }): Kept => ({ ...kept, about })))
  }

  /** Tells the running service from an earlier one, by its address and the id of the bus. */
  private async identify(): Promise<string> {
    const parts = [this.bus.call(daemon, 'GetId'), this.bus.call(daemon, 'GetNameOwner', 's', [name])]
    return (await Promise.all(parts)).join()
  }
}
