import { debounce } from 'lodash-es'
import type { Host } from '../Host'
import { inMainWindow } from '../menus/menuActions'
import { type DueReminder, NotificationManager } from './NotificationManager'

export function registerReminders(host: Host): void {
  const { requests, shell } = host
  const toNotification = ({ title, body, ...about }: DueReminder) => ({ title, body, stays: true, about })
  const manager = new NotificationManager(reminder => shell.notify(toNotification(reminder)))
  // A line that moves to another page can be gone for a moment.
  const review = debounce(() => {
    shell.reviewNotifications(about => {
      const reminder = manager.present(about)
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
    review()
  })
  requests.register('notification:updateEvent', ({ vaultId, change }) => {
    manager.updateEvent(vaultId, change)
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
