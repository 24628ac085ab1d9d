import type { Reminded } from '../../../../bridge/HostEvents'
import type { JsonFile } from '../../../settings/JsonFile'
import type { PresentNotification, SystemNotification } from '../../DesktopShell'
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
  about: Reminded
}

/**
 * Shows notifications through the desktop and not through the browser. So they have our name, and a click is heard even
 * when the window has gone.
 */
export class Notifications {
  private shown: Shown[] = []
  /** Those of an earlier run. */
  private left: Shown[] = []
  private readonly ready: Promise<void>

  constructor(
    private readonly bus: SessionBus,
    private readonly icon: string,
    private readonly file: JsonFile,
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
    const kept = this.file.read() as Shown[] | null
    if (!kept?.length) return
    const current = await this.identify().catch(() => null)
    this.left = kept.filter(({ service }) => service === current)
    this.keep(this.left)
  }

  /**
   * Some services tell of a click only the process that has sent the notification. So what an earlier run has left is sent
   * again, as it reads by now.
   */
  async review(present: PresentNotification): Promise<void> {
    await this.ready
    for (const shown of this.shown) {
      const notification = present(shown.about)
      const isLeft = this.left.includes(shown)
      const isReviewed = !this.shown.includes(shown)
      if (isReviewed || notification === undefined || (notification && !isLeft)) continue
      this.left = this.left.filter(other => other !== shown)
      this.forget(shown.id)
      // Where it can't be taken away, the person has closed it meanwhile.
      const isWithdrawn = await this.withdraw(shown.id).then(
        () => true,
        () => false,
      )
      if (notification && isWithdrawn) await this.send({ ...notification, silent: true })
    }
  }

  private async send(notification: SystemNotification): Promise<void> {
    const { title, body, silent, stays, about } = notification
    const actions = about ? ['default', 'Open'] : []
    const hints = [silent ? ['suppress-sound', ['b', true]] : ['sound-name', ['s', 'message-new-instant']]]
    const values = ['velnor', 0, this.icon, title, body, actions, hints, stays ? UNTIL_DISMISSED : AS_USUAL]
    const id = await this.bus.call(service, 'Notify', 'susssasa{sv}i', values)
    if (!about) return
    const shown = { id, service: await this.identify(), about }
    this.keep([...this.shown, shown])
  }

  /**
   * Called for clicks on the notifications of all programs. Ours is then taken away, since not every desktop does that.
   */
  private follow(id: unknown): void {
    const about = this.shown.find(shown => shown.id === id)?.about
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

  /** Tells the running service from an earlier one, by its address and the id of the bus. */
  private async identify(): Promise<string> {
    const parts = [this.bus.call(daemon, 'GetId'), this.bus.call(daemon, 'GetNameOwner', 's', [name])]
    return (await Promise.all(parts)).join()
  }
}
