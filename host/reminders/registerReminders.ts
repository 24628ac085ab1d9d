import { join } from 'node:path'
import { debounce } from 'lodash-es'
import type { Reminded } from '../../bridge/HostEvents'
import type { Host } from '../Host'
import { inMainWindow } from '../menus/menuActions'
import { JsonFile } from '../settings/JsonFile'
import { type DueReminder, NotificationManager } from './NotificationManager'
import type { RingMemory } from './VaultReminders'

export function registerReminders(host: Host): void {
  const { requests, shell } = host
  const toNotification = ({ title, body, ...about }: DueReminder) => ({ title, body, stays: true, about })
  const file = new JsonFile(join(host.profile, 'reminders.json'))
  const manager = new NotificationManager(
    reminder => {
      remember()
      shell.notify(toNotification(reminder))
    },
    { ...(file.read() as Record<string, RingMemory> | null) },
  )
  const remember = debounce(() => file.write(manager.memory), 100, { maxWait: 1000 })
  host.beforeQuit(() => {
    remember.flush()
    return file.written()
  })
  /** What was taken from the screen. It comes back with its task, as when a line is cut and pasted on another page. */
  const taken = new Map<string, Reminded>()
  // Most lines that move to another page are gone for a moment only.
  const review = debounce(() => {
    for (const [key, about] of taken) {
      const reminder = manager.present(about)
      if (reminder && taken.delete(key)) shell.notify({ ...toNotification(reminder), silent: true })
    }
    shell.reviewNotifications(about => {
      const reminder = manager.present(about)
      if (reminder === null) taken.set([about.occurrenceId, about.start].join(), about)
      return reminder && toNotification(reminder)
    })
  }, 1000)
  shell.on('notification', ({ kind, ...target }) => inMainWindow(host, main => main.send(`open-${kind}`, target)))
  shell.on('resume', () => manager.look())

  requests.register('notification:initialize', ({ vaultId, localConfig, integrations }) =>
    manager.initialize(vaultId, localConfig, integrations),
  )
  requests.register('notification:schedule', records => manager.scheduleEvents(records))
  requests.register('notification:complete', ({ vaultId, kind }) => {
    manager.complete(vaultId, kind)
    remember()
    review()
  })
  requests.register('notification:updateEvent', ({ vaultId, change }) => {
    manager.updateEvent(vaultId, change)
    remember()
    review()
  })
  requests.register('notification:updateIntegration', ({ vaultId, change }) =>
    manager.updateIntegration(vaultId, change),
  )
  requests.register('notification:updateLocalConfig', ({ vaultId, change }) =>
    manager.updateLocalConfig(vaultId, change),
  )
  requests.register('notification:removeVault', ({ vaultId }) => manager.removeVault(vaultId))
}
