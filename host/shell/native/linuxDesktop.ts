import type { Reminded } from '../../../bridge/HostEvents'
import type { NativeDesktop } from './NativeDesktop'

/** Something that is loaded and connected when it is first needed. */
function lazily<Thing>(create: () => Promise<Thing>) {
  let created: Promise<Thing> | undefined
  return {
    get: () => (created ??= create()),
    ifCreated: (act: (thing: Thing) => void) => void created?.then(act, () => {}),
  }
}

/** Under Wayland no program may touch windows or keys that are not its own: there the desktop is asked. */
export function linuxDesktop(icon: string): NativeDesktop {
  const isWayland = Boolean(process.env['WAYLAND_DISPLAY'])
  const connect = async () => (await import('./x11/XDisplay')).XDisplay.connect()
  const display = lazily(connect)
  const foreign = lazily(connect)
  const bus = lazily(async () => new (await import('./dbus/SessionBus')).SessionBus())
  let onNotification: (about: Reminded) => void = () => {}
  const notifications = lazily(async () => {
    const { Notifications } = await import('./dbus/Notifications')
    return new Notifications(await bus.get(), icon, about => onNotification(about))
  })
  const shortcut = lazily(async () =>
    isWayland
      ? new (await import('./dbus/PortalShortcut')).PortalShortcut(await bus.get())
      : new (await import('./x11/XShortcut')).XShortcut(await display.get()),
  )

  return {
    opensPanelsUnseen: !isWayland,
    closeForeignWindows: isWayland
      ? undefined
      : async (browser, mayOpen) => {
          const { closeForeignWindows } = await import('./x11/closeForeignWindows')
          closeForeignWindows(await foreign.get(), browser, mayOpen)
        },
    coverWindow: isWayland
      ? undefined
      : async (browser, color) => (await import('./x11/coverWindow')).coverWindow(await connect(), browser, color),
    expectPanel: isWayland
      ? undefined
      : async browser => (await import('./x11/XPanel')).XPanel.expect(await display.get(), browser),
    bindShortcut: async (keys, onPress) => (await shortcut.get()).bind(keys, onPress),
    notify: async notification => (await notifications.get()).show(notification),
    withdrawNotifications: isOver => notifications.ifCreated(shown => shown.withdrawAll(isOver)),
    onNotification: listener => void (onNotification = listener),
    close() {
      display.ifCreated(connection => connection.close())
      foreign.ifCreated(connection => connection.close())
      bus.ifCreated(connection => connection.close())
    },
  }
}
